/** More than anything that people or agents write down. */
const DEEPEST = 100

/** Data that can be nested without end breaks whoever writes or reads it level by level, as JSON's own functions do. */
export function isTooDeep(value: unknown): boolean {
  let level = [value]
  for (let depth = 0; depth <= DEEPEST; depth++) {
    level = level.flatMap(one => (typeof one === 'object' && one !== null ? Object.values(one) : []))
    if (!level.length) return false
  }
  return true
}
