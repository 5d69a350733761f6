/** Nothing is waited for without an end; what did not come is named. */
export async function within<Result>(what: string, waiting: Promise<Result>, ms = 60_000): Promise<Result> {
  let late: NodeJS.Timeout | undefined
  const end = new Promise<never>((_, fail) => {
    late = setTimeout(() => fail(new Error(`Waited ${ms / 1000} seconds in vain for ${what}.`)), ms)
  })
  try {
    return await Promise.race([waiting, end])
  } finally {
    clearTimeout(late)
  }
}
