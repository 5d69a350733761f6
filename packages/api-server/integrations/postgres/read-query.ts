// What a query may do is decided by Postgres' own parser, so no spelling slips past it. The session is read-only as
// well; this also keeps out what reading alone allows: sleeping, reading the server's files and settings, running text
// as SQL, calling other machines. Whoever needs more can put it into a view of their database.
import { Refusal } from '../../refusal.ts'

const FUNCTIONS = new Set(
  `abs age array_agg array_length array_to_json array_to_string avg bool_and bool_or btrim cardinality ceil ceiling
  char_length character_length concat concat_ws count date date_part date_trunc dense_rank div every extract first_value
  floor format initcap json_agg json_array_length json_build_array json_build_object json_extract_path
  json_extract_path_text jsonb_agg jsonb_array_length jsonb_build_array jsonb_build_object jsonb_extract_path
  jsonb_extract_path_text justify_days justify_hours justify_interval lag last_value lead left length like_escape lower
  ltrim make_date make_interval max md5 min mod now nth_value octet_length overlay position power rank regexp_replace
  replace reverse right round row_number row_to_json rtrim sign split_part sqrt starts_with string_agg strpos substr
  substring sum timezone to_char to_date to_json to_jsonb to_number to_timestamp translate trunc upper`.split(
    /\s+/,
  ),
)

const refuse = (why: string) => new Refusal('BAD_REQUEST', `The target query must only read: ${why}`)

type Node = Record<string, unknown>
const isNode = (value: unknown): value is Node => typeof value === 'object' && value !== null

/** The one query in a text, without what follows it; refused unless it only reads the company's own tables. */
export async function readQuery(text: string): Promise<string> {
  const { parse } = await import('libpg-query')
  const { stmts } = await parse(text).catch((cause: Error) => {
    throw new Refusal('BAD_REQUEST', `The target query can’t be read: ${cause.message}.`)
  })
  const [statement] = stmts ?? []
  if (!statement || stmts!.length > 1) throw refuse('write exactly one SELECT.')
  check(statement.stmt)
  if (!JSON.stringify(statement.stmt).includes('"ParamRef"'))
    throw new Refusal('BAD_REQUEST', 'The target query must look for $1, which stands for the target’s ID.')
  const start = statement.stmt_location ?? 0
  return Buffer.from(text)
    .subarray(start, statement.stmt_len ? start + statement.stmt_len : undefined)
    .toString()
}

function check(node: unknown) {
  if (Array.isArray(node)) return node.forEach(check)
  if (!isNode(node)) return
  for (const [kind, inner] of Object.entries(node)) {
    if (kind.endsWith('Stmt') && kind !== 'SelectStmt') throw refuse('write exactly one SELECT.')
    if (kind === 'intoClause') throw refuse('leave out INTO.')
    if (kind === 'lockingClause') throw refuse('leave out the lock (FOR UPDATE and the like).')
    if (isNode(inner)) {
      if (kind === 'FuncCall') checkFunction(inner)
      if (kind === 'RangeVar') checkTable(inner)
    }
    check(inner)
  }
}

function checkFunction({ funcname }: Node) {
  const names = (funcname as { String: { sval: string } }[]).map(part => part.String.sval)
  const name = names.at(-1)!
  const isStandard = names.length === 1 || names[0] === 'pg_catalog'
  if (!isStandard || !FUNCTIONS.has(name))
    throw refuse(`it can’t call ${names.join('.')}(). A view in your database can.`)
}

function checkTable({ schemaname, relname }: Node) {
  if (/^(pg_|information_schema$)/.test(String(schemaname ?? '')) || String(relname).startsWith('pg_'))
    throw refuse(`${relname} belongs to the database server.`)
}
