// How a company's tool server runs ads on social networks: its tools say in their listing, under this name, what they
// do. Amounts are whole cents, days are "YYYY-MM-DD".
import type { Tool } from '@modelcontextprotocol/sdk/types.js'
import { z } from 'zod'
import { plainText } from '../plain-text.ts'

export const ADS = 'quorvane/ads'

const offerSchema = z.object({
  does: z.enum([
    /** Takes {from, to}, days that are both included, and answers `adReportSchema`. */
    'report',
    /** Takes {account}, a social account, and answers `adOptionsSchema`. */
    'options',
    /**
     * Takes {op, …} and answers as an operation does. "launch" and "boost" come with a `reference`, which reports name
     * from then on; "budget", "resume" and "pause" with `ad`, the network's id.
     */
    'run',
  ]),
})

/** The names of the tools. */
export type AdTools = Record<z.output<typeof offerSchema>['does'], string>

/** None unless all of it is offered: nothing is started whose cost can't be read. */
export function adToolsOf(tools: Tool[]): AdTools | null {
  const named: Partial<AdTools> = {}
  for (const { name, _meta } of tools) {
    const { data } = offerSchema.safeParse(_meta?.[ADS])
    if (data) named[data.does] ??= name
  }
  const { report, options, run } = named
  return report && options && run ? { report, options, run } : null
}

const cents = z.int().min(0)
const text = (most: number) => z.string().transform(value => plainText(value, most))
const currency = z.string().regex(/^[A-Z]{3}$/)

const networkAdSchema = z.object({
  id: z.string().min(1).max(200),
  /** What it was started with, where Quorvane started it. */
  reference: z.string().nullish(),
  name: text(200),
  platform: text(40),
  /** The network's own word; "active" while it is shown. */
  status: text(40),
  currency: currency.nullish(),
  dailyBudgetCents: cents.nullish(),
  days: z
    .array(
      z.object({
        date: z.iso.date(),
        spendCents: cents,
        results: cents.default(0),
        revenueCents: cents.default(0),
      }),
    )
    .max(400),
})
export type NetworkAd = z.output<typeof networkAdSchema>

export const adReportSchema = z.object({
  ads: z.array(networkAdSchema).max(2000),
  /** What a network didn't tell, in words for the founder. */
  errors: z.array(text(300)).max(20).default([]),
})

const idSchema = z.string().min(1).max(200)
export const adOptionsSchema = z.object({
  currency,
  adAccounts: z
    .array(
      z.object({
        id: idSchema,
        name: text(200),
        usable: z.boolean().default(true),
        reason: text(300).nullable().default(null),
        audiences: z
          .array(z.object({ id: idSchema, name: text(200) }))
          .max(200)
          .default([]),
      }),
    )
    .max(100),
})
export type AdOptions = z.output<typeof adOptionsSchema>
