// Why the records can't be opened or changed, and what helps against it. Which fault it is stands in its code, as with
// those of the system and of SQLite.

const OURS = {
  RECORDS_MISSING: 'Their file is missing.',
  RECORDS_EMPTY: 'The file is empty.',
  RECORDS_WITHOUT_TABLES: 'The file holds no records.',
  RECORDS_DAMAGED: 'The file is damaged.',
  RECORDS_NEWER: 'They were written by a newer Quorvane.',
  RECORDS_UNFIT: 'The new version does not fit them.',
}

export class RecordsFault extends Error {
  constructor(
    readonly code: keyof typeof OURS,
    details?: string,
  ) {
    super(details ? `${OURS[code]} ${details}` : OURS[code])
  }
}

interface Help {
  /** In place of the fault's own words, which are for engineers. */
  reason?: string
  help: string
}

const ANEW = 'or move the folder away to begin anew'

const HELP: [codes: RegExp, Help][] = [
  [/^RECORDS_MISSING$/, { help: `Put it or a whole copy back, ${ANEW}` }],
  [/^RECORDS_(EMPTY|WITHOUT_TABLES|DAMAGED)$/, { help: `Put a whole copy in its place, ${ANEW}` }],
  [
    /^SQLITE_(NOTADB|CORRUPT)/,
    { reason: OURS.RECORDS_DAMAGED, help: `Put a whole copy in its place, ${ANEW}` },
  ],
  [/^RECORDS_NEWER$/, { help: 'Update Quorvane' }],
  [/^RECORDS_UNFIT$/, { help: 'Go back to the version that you used before' }],
  [/^(SQLITE_FULL|ENOSPC|EDQUOT)$/, { reason: 'The disk is full.', help: 'Free some space' }],
  [
    /^(SQLITE_(CANTOPEN|READONLY|PERM|AUTH)|EACCES$|EPERM$|EROFS$)/,
    {
      reason: 'Quorvane may not read and change them.',
      help: 'Allow your account to read and change the folder and all that is in it',
    },
  ],
  [
    /^(SQLITE_IOERR|EIO$)/,
    { reason: 'The disk can’t be read or written.', help: 'See that it is connected, sound and not full' },
  ],
  [/^SQLITE_BUSY/, { reason: 'Another Quorvane server is using them.', help: 'Quit the other one' }],
]

const helpAgainst = (code: string) => HELP.find(([codes]) => codes.test(code))?.[1]

export function explainUnopened(cause: unknown) {
  const { code = '', message } = cause as NodeJS.ErrnoException
  const known = helpAgainst(code)
  if (!known) console.error(cause)
  return {
    reason: known?.reason ?? message,
    help: known ? `${known.help}, then start Quorvane again.` : 'Start Quorvane again.',
    isInUse: code.startsWith('SQLITE_BUSY'),
  }
}

/** Of open records, for whoever wanted to change them. */
export function explainUnwritten({ code }: { code: string }) {
  const known = helpAgainst(code)
  const why = known ? `${known.reason} ${known.help}, then try again.` : 'Try again in a minute.'
  return `Quorvane can’t change its records. ${why}`
}
