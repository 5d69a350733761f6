import type { DeepSeekKeyReader } from './runtime.ts'

let reader: DeepSeekKeyReader | undefined

/** The runtime reads a founder's key through this one function, at the moment a turn needs it. */
export function setDeepSeekKeyReader(next: DeepSeekKeyReader) {
  reader = next
}

export async function readDeepSeekKey(accountId: string) {
  return reader ? reader(accountId) : null
}
