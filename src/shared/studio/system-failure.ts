// What the system's own errors mean to a founder, whom their codes and paths tell nothing.

const IN_THE_WAY = 'Another file or folder is in the way.'
const NOT_ALLOWED = 'Quorvane isn’t allowed to use a file or folder that it needs.'
const FULL = 'The disk is full. Free some space, then try again.'
const MISSING = 'A file or folder that it needs is missing.'

const MEANINGS: Record<string, string> = {
  EACCES: NOT_ALLOWED,
  EBUSY: 'Another program is using a file or folder that it needs.',
  EDQUOT: FULL,
  EEXIST: IN_THE_WAY,
  EIO: 'The disk can’t be read or written. See that it is connected and sound.',
  EISDIR: IN_THE_WAY,
  EMFILE: 'Too many files are open. Close other applications, then try again.',
  ENAMETOOLONG: 'A name is too long for this disk.',
  ENFILE: 'Too many files are open. Close other applications, then try again.',
  ENOENT: MISSING,
  ENOSPC: FULL,
  ENOTDIR: IN_THE_WAY,
  ENOTEMPTY: IN_THE_WAY,
  EPERM: NOT_ALLOWED,
  EROFS: 'The disk can’t be written to.',
}

/** As Node.js words them: "ENOENT: no such file or directory, open '<workspace>/pages.json'". */
const SYSTEM_ERROR = /\b(E[A-Z]+): [a-z][^,\n]*(?:, [a-z]+(?: '([^'\n]*)')?(?: -> '[^'\n]*')?)?/g

const OWN_FILE = /^(?:<workspace>\/)?([^<>/\\][^<>\\]*)$/

/** The same text with each such error in plain words; only the design's own files are named. */
export const plainSystemFailure = (text: string): string =>
  text.replace(SYSTEM_ERROR, (error: string, code: string, path = '') => {
    const file = code === 'ENOENT' ? OWN_FILE.exec(path)?.[1] : undefined
    return file ? `The file ${file} is missing.` : (MEANINGS[code] ?? error)
  })
