import type { AddressTranslation } from '../schemes/addresses.ts'
import type { DevToolsSession } from './devtools.ts'
import { pageError } from './page-error.ts'

/** Runs a script in the page; addresses in it and in its value have the form that the main process knows. */
export async function evaluate<T>(
  devtools: DevToolsSession,
  addresses: AddressTranslation,
  source: string,
): Promise<T> {
  const { result, exceptionDetails } = await devtools.send('Runtime.evaluate', {
    expression: addresses.toPage(source),
    awaitPromise: true,
    returnByValue: true,
    userGesture: true,
  })
  if (exceptionDetails) throw pageError(exceptionDetails)
  const text = JSON.stringify(result.value)
  return text === undefined ? (undefined as T) : JSON.parse(addresses.fromPage(text))
}
