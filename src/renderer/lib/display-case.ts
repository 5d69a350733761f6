const ACRONYMS = new Set(
  'AI API ARR CAC CIC CSV CX ID JSON KPI LLM LTV MCP MRR OTA PR SQL UI URL UTC'.split(' '),
)

/** Turns an internal label (NOT_MET, needsReview) into words; text already written for people stays as it is. */
export function displayCase(value: string): string {
  if (/[a-z]/.test(value) && !/[a-z][A-Z]/.test(value)) return value
  const words = value
    .replace(/_/g, ' ')
    .replace(/([a-z])(?=[A-Z])/g, '$1 ')
    .split(/(\s+|[-/·])/)
    .map(piece => (ACRONYMS.has(piece) ? piece : piece.toLowerCase()))
    .join('')
  return words.charAt(0).toUpperCase() + words.slice(1)
}

/** For words that are stored in small letters: "in_progress" becomes "In progress". */
export const humanize = (value: string) => value.charAt(0).toUpperCase() + value.slice(1).replaceAll('_', ' ')
