/** Changes where a theme comes from and reads it again; a failure is told, never thrown. */
export async function configureThemeSources<Value>(
  operation: () => Promise<unknown>,
  refresh: () => Promise<Value>,
  onSnapshot: (value: Value) => void,
  onError: (message: string) => void,
) {
  try {
    await operation()
    onSnapshot(await refresh())
  } catch (error) {
    onError(error instanceof Error ? error.message : String(error))
  }
}
