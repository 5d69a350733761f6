// A browser gives a cookie to every program that listens on this machine, whatever its port, but only below the
// cookie's path. So each plain browser reaches the server below a path of its own, which only our pages there know:
// /at/<door>/trpc/…
import { createHash } from 'node:crypto'
import type { IncomingMessage } from 'node:http'

const DOOR = /^\/at\/([\w-]{20,100})(?=\/)/

const doors = new WeakMap<IncomingMessage, string>()

/** Leaves the request with the path behind the door. */
export function enterByDoor(request: IncomingMessage) {
  const door = DOOR.exec(request.url ?? '')
  if (!door) return
  doors.set(request, door[1]!)
  request.url = request.url!.slice(door[0].length)
}

/** The path below which this browser's cookie is sent; none for a caller that came straight. */
export const doorPath = (request: IncomingMessage) => {
  const door = doors.get(request)
  return door ? `/at/${door}` : null
}

/** Names the browser without giving its door away. */
export const doorHash = (request: IncomingMessage) => {
  const door = doors.get(request)
  return door ? createHash('sha256').update(door).digest('hex') : null
}
