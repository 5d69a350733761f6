import { mayHoldSecrets } from '@quorvane/operating-contracts'

/** Mostly the code that handles them: nobody is given it unasked, but an agent may look it up. */
const ABOUT_CREDENTIALS = /credentials?(?=(\/.+|\.\w+)?\.ts$)/gi

/** Whether a path below a repository (with "/") stays closed even to an agent that asks for it. */
export const isPrivate = (file: string) => mayHoldSecrets(file.replace(ABOUT_CREDENTIALS, 'code'))
