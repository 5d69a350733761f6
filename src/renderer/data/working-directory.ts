import { companyBridge } from '../lib/desktop.ts'
import { unwrapIpcError } from '../lib/errors.ts'

/** The folder chosen in the system's dialog, or null when it was cancelled. */
export async function pickWorkingDirectory(): Promise<string | null> {
  const choose = companyBridge()?.chooseWorkingDirectory
  if (!choose) throw new Error('Enter a folder path, or restart the desktop app to use the folder picker.')
  return choose().catch(cause => {
    throw unwrapIpcError(cause, 'Could not choose a folder.')
  })
}
