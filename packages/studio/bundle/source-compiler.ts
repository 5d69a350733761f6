import { createRequire } from 'node:module'

const application = createRequire(import.meta.url)

/** Loading it takes half a second, which the start of the application has no time for. */
export const sourceCompiler = (): typeof import('typescript') => application('typescript')
