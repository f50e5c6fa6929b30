/** What the private windows of iPhones can keep of a file: their database refuses files themselves. */
export interface BareFile {
  bytes: ArrayBuffer
  type: string
  name: string
}

export const bareFile = async (file: Blob): Promise<BareFile> => ({
  bytes: await file.arrayBuffer(),
  type: file.type,
  name: file instanceof File ? file.name : '',
})

export function wholeFile(kept: Blob | BareFile): Blob {
  if (kept instanceof Blob) return kept
  const { bytes, name, type } = kept
  return name ? new File([bytes], name, { type }) : new Blob([bytes], { type })
}
