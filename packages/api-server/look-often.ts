/**
 * Looks now and then again and again, never twice at once; one look that fails doesn't end the others. Often, instead
 * of setting an alarm for what comes next: alarms stand still while a computer sleeps.
 */
export function lookOften(
  { everySeconds, name }: { everySeconds: number; name: string },
  look: (isStopped: () => boolean) => unknown,
): () => void {
  let isStopped = false
  let isLooking = false
  async function again() {
    if (isLooking) return
    isLooking = true
    try {
      await look(() => isStopped)
    } catch (cause) {
      console.error(`[${name}]`, cause)
    } finally {
      isLooking = false
    }
  }
  void again()
  const timer = setInterval(again, everySeconds * 1000).unref()
  return () => {
    isStopped = true
    clearInterval(timer)
  }
}
