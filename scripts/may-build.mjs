// Ends with an error, and says why, where nothing may be built now. Always a process of its own: one that has met the
// database of another Node.js can't load the one that is installed next.
import { isBuilt } from './build.mjs'
import { requireUnusedParts, waitForOtherBuilds } from './locks.mjs'

// A bare clone can't look, and has nothing that is open.
const others = await waitForOtherBuilds().catch(() => null)
if (others && !isBuilt()) (await requireUnusedParts()).close()
others?.close()
