import { z } from 'zod'

/** An instant as ISO 8601 writes it. Its seconds may be left out, which the library alone refuses beside a zone. */
export const dateTime = (zone: { offset?: boolean } = {}) =>
  z.union([z.iso.datetime(zone), z.iso.datetime({ ...zone, precision: -1 })])
