// Runs in the window's isolated context before the page: the page gets the object `desktop` and nothing else.
import { createDesktopBridge } from './desktop-object.ts'

const runtime = globalThis.quorvaneBridgeRuntime
if (!runtime) throw new Error('The desktop platform gave no bridge runtime.')
runtime.expose('desktop', createDesktopBridge(runtime))
