// A window that stands open on every read of the router while others change what it shows.
import type { ZodType } from 'zod'
import { staleAfter } from '../../../../src/renderer/data/stale-reads.ts'
import type { Services } from '../../context.ts'
import { appRouter } from '../../router.ts'
import type { Touched } from '../../store/rows.ts'
import type { Caller } from '../fill-workspace.ts'
import type { Place } from '../own-input.ts'
import { type Commit, listenTo } from './commits.ts'
import { NOT_FOLLOWED } from './not-followed.ts'
import { type Input, ReadInputs } from './read-inputs.ts'

interface Answer {
  name: string
  input: Input
  text: string
  /** Those that it was read from. */
  tables: Set<string>
}

type Procedure = ((call: { getRawInput(): Promise<unknown> }) => Promise<unknown>) & {
  _def: { inputs: ZodType[]; type: string }
}
const procedures = appRouter._def.procedures as unknown as Record<string, Procedure>
const ofType = (type: string) => Object.entries(procedures).filter(([, { _def }]) => _def.type === type)
const READS = ofType('query').filter(([name]) => !NOT_FOLLOWED.has(name))

/** Moments tick on by themselves. */
const timeless = (text: string) => text.replace(/\d{4}-\d\d-\d\d(T[\d:.]+Z)?/g, '@')

function difference(before: string, now: string) {
  let at = 0
  while (at < before.length && before[at] === now[at]) at++
  return `${before.slice(Math.max(0, at - 40), at + 40)} → ${now.slice(at, at + 40)}`
}

function isTold({ name, input }: Answer, changes: Touched[]) {
  return changes.some(({ entity, id = null, missionId = null }) => {
    // An open room has a stream of its own.
    if (id === input.sessionId && /^(getMission|getBuildSession)$/.test(name)) return true
    const stale = staleAfter({ entity, id, missionId })
    if (stale === 'everything') return true
    return stale.some(
      read =>
        read.procedure === name &&
        Object.entries(read.input ?? {}).every(([member, value]) => input[member] === value),
    )
  })
}

export class OpenWindow {
  /** What changed an answer without a word to the window. */
  readonly missed = new Map<string, string>()
  readonly told = new Set<string>()
  readonly #services: Services
  readonly #founder: Caller
  readonly #log: ReturnType<typeof listenTo>
  readonly #inputs: ReadInputs
  readonly #unwatched = ofType('mutation')
  #shown: Place | null = null
  #answers = new Map<string, Answer>()
  #isLooking = false

  constructor(services: Services, founder: Caller) {
    this.#services = services
    this.#founder = founder
    this.#log = listenTo(services.store)
    this.#inputs = new ReadInputs(services.store)
    for (const [name, change] of this.#unwatched)
      procedures[name] = Object.assign(this.#watched(name, change), { _def: change._def })
  }

  close() {
    for (const [name, change] of this.#unwatched) procedures[name] = change
  }

  /** Whoever calls a change, and however: the window looks afterwards. */
  #watched(name: string, change: Procedure) {
    return async (call: Parameters<Procedure>[0]) => {
      const given = ((await call.getRawInput()) ?? {}) as Partial<Place> & { name?: string }
      const named = this.#services.store.get<Place>(
        'SELECT id AS workspaceId, slug AS workspaceSlug FROM workspaces WHERE slug = ? OR id = ?',
        given.workspaceSlug ?? null,
        given.workspaceId ?? null,
      )
      const isElsewhere = named && named.workspaceId !== this.#shown?.workspaceId
      if (isElsewhere && name !== 'deleteWorkspace') await this.show(named)
      return change(call).finally(() =>
        this.look(name === 'callRunnerTool' ? `the tool ${given.name}` : name),
      )
    }
  }

  async show(company: Place) {
    if (this.#isLooking) return
    this.#shown = company
    // Some records are made when they are first read.
    for (let time = 0; time < 2; time++) {
      this.#answers = new Map()
      await this.look('opening')
    }
  }

  /** Reads again whatever may have changed since the last look. */
  async look(after: string) {
    const company = this.#shown
    if (this.#isLooking || !company) return
    if (this.#answers.size && !this.#log.commits.length) return
    this.#isLooking = true
    try {
      const since = this.#log.commits.splice(0)
      const isThere = this.#services.store.get('SELECT 1 FROM workspaces WHERE id = ?', company.workspaceId)
      for (const [name, { _def }] of isThere ? READS : [])
        for (const input of this.#inputs.of(name, _def.inputs, company))
          await this.#readAgain({ name, input, since, after })
    } finally {
      this.#isLooking = false
    }
  }

  async #readAgain(read: { name: string; input: Input; since: Commit[]; after: string }) {
    const { name, input, since, after } = read
    const { workspaceId } = this.#shown!
    const isOwn = ({ touched }: Commit) =>
      !touched.length || touched.some(one => one.workspaceId === workspaceId)
    const key = `${name} ${JSON.stringify(input)}`
    const before = this.#answers.get(key)
    // What names no record is of the whole account.
    const near = this.#inputs.namesRecords(name) ? since.filter(isOwn) : since
    const causes = near.filter(({ tables }) => [...tables].some(table => before?.tables.has(table)))
    if (before && !causes.length) return
    const ask = this.#founder[name as keyof Caller] as unknown as (input: Input) => Promise<unknown>
    const now: Answer = {
      name,
      input,
      ...(await this.#log.read(() =>
        ask(input).then(JSON.stringify, ({ message }) => `refused: ${message}`),
      )),
    }
    this.#answers.set(key, now)
    if (!before || timeless(before.text) === timeless(now.text)) return
    // Records that only tests and the sample write by themselves have nobody to tell of them.
    if (causes.some(({ site }) => /\b(testing|sample)\//.test(site))) return
    // Also of what came while the window was looking.
    const changes = [...since, ...this.#log.commits]
      .flatMap(({ touched }) => touched)
      .filter(one => one.workspaceId === workspaceId)
    const has = (entity: string) => changes.some(one => one.entity === entity)
    // They ask the networks, and their own answer before may be what changed.
    if (/^(listInbox|getInboxThread)$/.test(name) && !has('inbox')) return
    // Checks of observations have a room of their own.
    if (name === 'getAutomationConversation' && has('observation')) return
    if (isTold(now, changes)) this.told.add(`${name} after ${after}`)
    else
      this.missed.set(
        `${name} after ${after}`,
        `${causes.at(-1)!.site} told of [${[...new Set(changes.map(one => one.entity))]}]: ${difference(before.text, now.text)}`,
      )
  }
}
