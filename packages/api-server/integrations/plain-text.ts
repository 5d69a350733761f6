import { withoutIdleMarks } from '@quorvane/operating-contracts'
import { withoutMisleading } from '../decisions/misleading.ts'
import { cut } from '../text.ts'

// Texts of other systems stand on decision cards. Characters that can't be seen could make them read otherwise there
// than they are.
const HIDDEN = /(?![\t\n\r])[\p{Cc}\p{Bidi_Control}\u200b\u2060\ufeff]/u

/** Also in JSON, which escapes some of them. */
export const hasHidden = (text: string) => HIDDEN.test(text) || /\\u00[01]/.test(text)

/** Each hidden character that may change something becomes one that is seen, so that it can't be missed. */
export const plainText = (text: string, longest: number) =>
  cut(withoutMisleading(withoutIdleMarks(text)).replace(new RegExp(HIDDEN, 'gu'), '\ufffd'), longest)
