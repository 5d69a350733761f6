import { readFile } from 'node:fs/promises'

/** The shipped script that takes the place of the design canvas in imported pages. */
export const readStudioHarness = (path: string): Promise<string> => readFile(path, 'utf8')
