export interface PageException {
  text: string
  exception?: { description?: string; value?: unknown }
}

/** The page's error with its message alone; where it stood in our script helps nobody. */
export function pageError({ text, exception }: PageException): Error {
  const described = exception?.description?.split('\n    at ')[0]
  return new Error(described?.replace(/^(?:Uncaught )?\w*Error: /, '') ?? String(exception?.value ?? text))
}
