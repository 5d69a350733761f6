import { type ZodType, z } from 'zod'
import type { Store } from '../../store/store.ts'
import { exampleInput, shortestInput } from '../example-input.ts'
import { heldIn, type Place } from '../own-input.ts'

export type Input = Record<string, unknown>

/** The latest records of each kind are enough: the others change in the same way. */
const MOST = 8

/** One more for each value that a filter may take. */
function filtered(inputs: ZodType[], input: Input): Input[] {
  const members = inputs.flatMap(one => {
    const schema = z.toJSONSchema(one, { io: 'input', unrepresentable: 'any' })
    return Object.entries(schema.properties ?? {}) as [string, { enum?: unknown[]; type?: string }][]
  })
  const choices = members.flatMap(([member, { enum: values, type }]) =>
    (values ?? (type === 'boolean' ? [true, false] : [])).map(value => ({ ...input, [member]: value })),
  )
  return [input, ...choices]
}

/** With "§table.column" wherever an input names a record: to make each anew would take longer than all reads. */
interface Template {
  inputs: Input[]
  places: Set<string>
}

function templateOf(schemas: ZodType[]): Template {
  const places = new Set<string>()
  const choose = (of: string[]) => {
    places.add(of.join('|'))
    return `§${of.join('|')}`
  }
  const made = [shortestInput(schemas, choose), exampleInput(schemas, choose)].flatMap(one =>
    filtered(schemas, one),
  )
  return { inputs: [...new Map(made.map(one => [JSON.stringify(one), one])).values()], places }
}

/** All that a window may ask each read of one company. */
export class ReadInputs {
  readonly #store: Store
  readonly #templates = new Map<string, Template>()

  constructor(store: Store) {
    this.#store = store
  }

  namesRecords = (name: string) => this.#templates.get(name)!.places.size > 0

  of(name: string, schemas: ZodType[], company: Place): Input[] {
    const template = this.#templates.get(name) ?? templateOf(schemas)
    this.#templates.set(name, template)
    const values = new Map<string, string[]>()
    for (const place of template.places) {
      const known = place.split('|').flatMap(one => heldIn(this.#store, one, company))
      if (!known.length) return []
      values.set(`§${place}`, known)
    }
    const most = Math.max(1, ...[...values.values()].map(known => known.length))
    const turns = Array.from({ length: most }, (_, turn) => turn).slice(-MOST)
    return template.inputs.flatMap(input =>
      turns.map(turn =>
        JSON.parse(JSON.stringify(input), (_, value) => {
          const known = values.get(value)
          return known ? known[turn % known.length] : value
        }),
      ),
    )
  }
}
