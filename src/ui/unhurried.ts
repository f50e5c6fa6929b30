/** However often something happens in a lively conversation: the same question comes at most twice a second. */
export const unhurried = (ask: () => Promise<unknown>) => async () => {
  await ask()
  await new Promise((done) => setTimeout(done, 500))
}
