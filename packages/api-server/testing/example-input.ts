// Makes inputs that a schema accepts, and puts records of one's choice wherever the schema says that it takes one.
import { z } from 'zod'

interface JsonSchema {
  type?: string | string[]
  const?: unknown
  enum?: unknown[]
  anyOf?: JsonSchema[]
  oneOf?: JsonSchema[]
  properties?: Record<string, JsonSchema>
  required?: string[]
  items?: JsonSchema
  minItems?: number
  minimum?: number
  format?: string
  examples?: unknown[]
  /** "table.column" of each record that the value may name; none for ids that the caller makes up. */
  record?: string[]
}

const schemaOf = (input: z.ZodType) =>
  z.toJSONSchema(input, { io: 'input', unrepresentable: 'any', reused: 'inline' }) as JsonSchema

/** `choose` gives the value of a record for its "table.column". */
export type Choose = (places: string[]) => unknown

export const exampleInput = (inputs: z.ZodType[], choose: Choose): Record<string, unknown> =>
  Object.assign({}, ...inputs.map(input => example(schemaOf(input), choose)))

/** The same without whatever may be left out, such as the id of a record that isn't there yet. */
export function shortestInput(inputs: z.ZodType[], choose: Choose): Record<string, unknown> {
  const needed = new Set(inputs.flatMap(input => schemaOf(input).required ?? []))
  const whole = Object.entries(exampleInput(inputs, choose))
  return Object.fromEntries(whole.filter(([name]) => needed.has(name)))
}

const choices = (schema: JsonSchema) => schema.anyOf ?? schema.oneOf ?? []

function example(schema: JsonSchema, choose: Choose): unknown {
  if (schema.record?.length) return choose(schema.record)
  if (schema.examples) return schema.examples[0]
  if (schema.const !== undefined) return schema.const
  if (schema.enum) return schema.enum[0]
  const [choice] = choices(schema)
  if (choice) return example(choice, choose)
  switch ([schema.type].flat()[0]) {
    case 'object': {
      const members = Object.entries(schema.properties ?? {}).filter(
        ([name, one]) => schema.required?.includes(name) || isWorthGiving(one),
      )
      return Object.fromEntries(members.map(([name, one]) => [name, example(one, choose)]))
    }
    case 'array':
      return schema.items && (schema.minItems || isWorthGiving(schema.items))
        ? [example(schema.items, choose)]
        : []
    case 'integer':
    case 'number':
      return schema.minimum ?? 1
    case 'boolean':
      return true
    default:
      return schema.format === 'date-time' ? '2026-01-01T00:00:00Z' : 'text'
  }
}

/** Optional members are given where they name a record, or say themselves what to give. */
const isWorthGiving = (schema: JsonSchema): boolean =>
  !!schema.record?.length ||
  !!schema.examples ||
  choices(schema).some(isWorthGiving) ||
  Object.values(schema.properties ?? {}).some(isWorthGiving) ||
  (!!schema.items && isWorthGiving(schema.items))

/** Every "table.column" that an input may name. */
export const recordsIn = (inputs: z.ZodType[]) => [
  ...new Set(inputs.flatMap(input => everyMember(schemaOf(input)).flatMap(([, one]) => one.record ?? []))),
]

/** Members that look like ids but don't say whose: nobody would try them with the records of others. */
export const unnamedIds = (inputs: z.ZodType[]) =>
  inputs
    .flatMap(input => everyMember(schemaOf(input)))
    .filter(([name, one]) => /^id$|Ids?$|[sS]lug$/.test(name) && isText(one) && !one.record)
    .map(([name]) => name)

const isText = (schema: JsonSchema) => schema.type === 'string' && !schema.enum && schema.const === undefined

/** The members of a schema at every depth; what an array or a choice holds goes by the name of its member. */
function everyMember(schema: JsonSchema, name = ''): [string, JsonSchema][] {
  const inner = [...choices(schema), ...(schema.items ? [schema.items] : [])]
  return [
    [name, schema],
    ...inner.flatMap(one => everyMember(one, name)),
    ...Object.entries(schema.properties ?? {}).flatMap(([member, one]) => everyMember(one, member)),
  ]
}
