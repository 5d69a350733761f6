// Places as the rules of Claude Code name them.
import path from 'node:path'

/** They begin with a slash more than the place itself. On Windows they know "C:\Users" as "/c/Users". */
const named = (place: string, separator: string) =>
  separator === '/'
    ? `/${place}`
    : `/${place.replace(/^[a-z]:/i, drive => `/${drive.charAt(0).toLowerCase()}`).replaceAll(separator, '/')}`

export const within = (tool: string, folder: string, separator: string = path.sep) =>
  `${tool}(${named(folder, separator)}/**)`

/** Rules read a place as a pattern, in which any character stands for one that means something there. */
export function below(tool: string, place: string, separator: string = path.sep) {
  const pattern = named(place, separator).replace(/[\\[\]]/g, '?')
  return [`${tool}(${pattern})`, `${tool}(${pattern}/**)`]
}
