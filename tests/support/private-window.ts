/** The browser's database keeps bytes, but no files, as in private windows of iPhones. Runs in the page before its code. */
export function refuseFiles(): void {
  const { put } = IDBObjectStore.prototype
  IDBObjectStore.prototype.put = function (value, key) {
    if ([value, ...Object.values(value)].some((one) => one instanceof Blob))
      throw new DOMException('Error preparing Blob/File data', 'UnknownError')
    return put.call(this, value, key)
  }
}
