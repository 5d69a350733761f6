import path from 'node:path'

/** Whether a place is the folder itself or lies in it. */
export function isBelow(folder: string, place: string) {
  const way = path.relative(folder, place)
  return way !== '..' && !way.startsWith(`..${path.sep}`) && !path.isAbsolute(way)
}
