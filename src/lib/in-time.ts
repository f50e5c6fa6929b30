/** The answer, or a failure once it takes longer than so many milliseconds: a TimeoutError unless another one is given. */
export function inTime<T>(
  work: PromiseLike<T>,
  most: number,
  late: unknown = new DOMException('timeout', 'TimeoutError'),
): Promise<T> {
  let timer: ReturnType<typeof setTimeout>
  const tooLong = new Promise<never>((_, fail) => {
    timer = setTimeout(() => fail(late), most)
  })
  return Promise.race([work, tooLong]).finally(() => clearTimeout(timer))
}
