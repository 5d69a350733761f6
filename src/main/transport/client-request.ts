export interface ClientRequestSettings {
  apiOrigin: string
  appVersion: string
}

/** The headers by which the API server knows the signed-in desktop application and its version. */
export const clientHeaders = (token: string, appVersion: string): Record<string, string> => ({
  authorization: `Bearer ${token}`,
  'x-quorvane-client': 'desktop',
  'x-quorvane-client-version': appVersion,
})

/** A call of one procedure by the main process itself. */
export function procedureRequest(
  { apiOrigin, appVersion }: ClientRequestSettings,
  call: { name: string; token: string; timeoutMs: number } & ({ input?: unknown } | { body: unknown }),
): Request {
  const headers = clientHeaders(call.token, appVersion)
  const signal = AbortSignal.timeout(call.timeoutMs)
  const url = new URL(`/trpc/${call.name}`, apiOrigin)
  if ('body' in call) {
    headers['content-type'] = 'application/json'
    return new Request(url, {
      method: 'POST',
      headers,
      body: JSON.stringify(call.body),
      redirect: 'error',
      signal,
    })
  }
  if (call.input !== undefined) url.search = `?input=${encodeURIComponent(JSON.stringify(call.input))}`
  return new Request(url, { headers, redirect: 'error', signal })
}
