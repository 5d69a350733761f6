// Ids and names as the service writes them, turned into ours and back.
import { isSocialPlatform, type SocialPlatform } from '@quorvane/operating-contracts'

type TheirPlatform = Exclude<SocialPlatform, 'x'> | 'twitter'

export const theirPlatform = (platform: SocialPlatform): TheirPlatform =>
  platform === 'x' ? 'twitter' : platform

/** Networks that Quorvane doesn't know keep their own word. */
export const ourPlatform = (platform = ''): string => (platform === 'twitter' ? 'x' : platform)

export const theirKnownPlatform = (platform: string): TheirPlatform => {
  if (!isSocialPlatform(platform)) throw new Error(`${platform} is no network that posts go to.`)
  return theirPlatform(platform)
}

/** An id comes alone or as the whole record. */
export const idOfRecord = (value: string | { _id?: string } | null | undefined): string =>
  (typeof value === 'string' ? value : value?._id) ?? ''

/** Null where the service tells no time, or none that can be read. */
export const instantOf = (value: string | null | undefined): string | null =>
  value && !Number.isNaN(Date.parse(value)) ? value : null

/** Without an id a record can't be named again, so it is nothing that can be read. */
export function required(id: string | null | undefined): string {
  if (!id) throw new Error('The answer lacks an id.')
  return id
}

/** For lists in which a row that lacks what it needs must hide no other. */
export const having =
  <Field extends string>(field: Field) =>
  <Row extends { [Key in Field]?: string | null }>(row: Row): row is Row & Record<Field, string> =>
    Boolean(row[field])
