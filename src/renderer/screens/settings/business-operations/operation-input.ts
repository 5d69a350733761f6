import { fieldsToFill, type OperationContract } from '@quorvane/operating-contracts'

/** The texts of a form, by field. */
export type InputTexts = Readonly<Record<string, string>>

export const textsOf = (initial: Readonly<Record<string, unknown>>): InputTexts =>
  Object.fromEntries(
    Object.entries(initial).map(([key, value]) => [
      key,
      typeof value === 'object' && value !== null ? JSON.stringify(value) : String(value ?? ''),
    ]),
  )

/** A field may be called `toString`. */
export const textOf = (texts: InputTexts, key: string) => (Object.hasOwn(texts, key) ? texts[key]! : '')

/** What the texts mean, still to be checked against the contract. */
export const inputOf = (contract: OperationContract, texts: InputTexts): Record<string, unknown> =>
  Object.fromEntries(
    fieldsToFill(contract)
      .filter(({ key, required }) => required || textOf(texts, key))
      .map(({ key, type }) => [key, meaningOf(type, textOf(texts, key))]),
  )

function meaningOf(type: OperationContract['fields'][number]['type'], text: string) {
  if (type === 'integer') return text.trim() ? Number(text) : Number.NaN
  if (type === 'boolean') return text ? text === 'true' : undefined
  return text
}
