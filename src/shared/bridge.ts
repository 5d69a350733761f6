// The one table of everything that crosses between the window and the main process. Both sides take their
// types from it and the preload builds the `desktop` object from it, so no channel can exist on one side only.
import type { CodebaseListing } from './codebases.ts'
import type { DeviceSettings, RunnerReport, RunnerState } from './device.ts'
import type { NotificationRequest } from './notification-request.ts'
import type { CodePlace, PublicSession } from './session.ts'
import type {
  DecomposeResult,
  Done,
  GenerationRequest,
  GenerationResult,
  ImportResult,
  Refused,
  StudioSnapshot,
  StudioStreamEvent,
} from './studio/generation.ts'
import type { ConversationMessage, PageVersion, ProjectSummary } from './studio/project.ts'
import type { Promotion, ThemeProposalSummary, ThemeSnapshot, WorkingDoc } from './studio/theme.ts'
import type { UpdateState, UpdateStatus } from './updates.ts'

/** Checks the bridge makes on an argument before it asks the main process. */
export type ArgumentCheck = 'scope' | 'project' | null

interface Invoke<Args extends unknown[], Answer> {
  kind: 'invoke'
  checks: ArgumentCheck[]
  /** Types only; never present at run time. */
  types?: { args: Args; answer: Answer }
}
interface Send<Args extends unknown[]> {
  kind: 'send'
  types?: { args: Args }
}
interface Push<Payload> {
  kind: 'push'
  types?: { payload: Payload }
}

const invoke = <Args extends unknown[], Answer>(...checks: ArgumentCheck[]): Invoke<Args, Answer> => ({
  kind: 'invoke',
  checks,
})
const send = <Args extends unknown[]>(): Send<Args> => ({ kind: 'send' })
const push = <Payload>(): Push<Payload> => ({ kind: 'push' })

export const BRIDGE = {
  auth: {
    getSession: invoke<[], PublicSession | null>(),
    sendOtp: invoke<[email: string], CodePlace>(),
    verifyOtp: invoke<[email: string, otp: string], PublicSession>(),
    signOut: invoke<[], void>(),
    onChanged: push<PublicSession | null>(),
  },
  deepseek: {
    status: invoke<[accountId: string], { configured: boolean }>(),
    save: invoke<[accountId: string, key: string | null], { configured: boolean }>(),
  },
  updates: {
    status: invoke<[], UpdateStatus>(),
    check: invoke<[], UpdateState>(),
    download: invoke<[], void>(),
    install: invoke<[], void>(),
    onChanged: push<UpdateState>(),
  },
  runner: {
    status: invoke<[], { status: RunnerState; busy: boolean }>(),
    onStatus: push<RunnerReport>(),
  },
  device: {
    settings: invoke<[], DeviceSettings>(),
    setKeepAwake: invoke<[value: boolean], DeviceSettings>(),
  },
  diagnostics: {
    copy: invoke<[workspaceSlug: string | undefined], { bytes: number }>(),
    openLogs: invoke<[], void>(),
  },
  studio: {
    /** With the pages of one project, for null the one that was open last; of every project without. */
    snapshot: invoke<[workspaceSlug: string, projectId?: string | null], StudioSnapshot>('scope'),
    exportArtboard: invoke<
      [projectId: string, screenId: string, scale: number, colorMode?: 'dark'],
      { ok: true; cancelled?: true } | Refused
    >(),
    /** Answers the document's text. */
    readPage: invoke<[projectId: string, pageId: string], string>(),
    watchProject: invoke<[projectId: string], void>(),
    unwatchProject: invoke<[projectId: string], void>(),
    /** Every project of the workspace, without opening any. */
    projects: invoke<[workspaceSlug: string], ProjectSummary[]>('scope'),
    createProject: invoke<[name: string, workspaceSlug: string], ProjectSummary>(null, 'scope'),
    importDesign: invoke<[workspaceSlug: string], ImportResult>('scope'),
    addPage: invoke<[projectId: string, name: string], { ok: true; pageId: string } | Refused>(),
    deletePage: invoke<[projectId: string, pageId: string], Done>(),
    /** Of one page, or of the whole project; oldest first. */
    versions: invoke<[projectId: string, pageId: string | null], PageVersion[]>(),
    restoreProject: invoke<[projectId: string, checkpoint: number], Done>(),
    decomposeImport: invoke<[projectId: string], DecomposeResult>(),
    keepDraft: invoke<[projectId: string], Done>(),
    renamePage: invoke<[projectId: string, pageId: string, name: string], boolean>(),
    conversation: invoke<[projectId: string], ConversationMessage[]>(),
    /** A picture sent with a message, as a data address; null for one that is damaged or gone. */
    conversationImage: invoke<[projectId: string, sha256: string], string | null>(),
    renameProject: invoke<[projectId: string, name: string], ProjectSummary | null>(),
    deleteProject: invoke<[projectId: string], boolean>(),
    newConversation: invoke<[projectId: string], void>(),
    designDoc: invoke<[workspaceSlug: string], { markdown: string; parsed: WorkingDoc }>('scope'),
    promotions: invoke<[workspaceSlug: string], Promotion[]>('scope'),
    resolvePromotion: invoke<[promotionId: string, accept: boolean, workspaceSlug: string], Done>(
      null,
      null,
      'scope',
    ),
    setSetting: invoke<[patch: unknown], void>(),
    tokens: invoke<[workspaceSlug: string], ThemeSnapshot>('scope'),
    changeTheme: invoke<[instruction: string, workspaceSlug: string], ThemeProposalSummary>(null, 'scope'),
    rereadImportedTheme: invoke<[workspaceSlug: string], ThemeSnapshot>('scope'),
    extract: invoke<[codebaseId: string, workspaceSlug: string], ThemeProposalSummary>(null, 'scope'),
    /** The names of accepted screens that don’t follow the theme. */
    screensOffTheme: invoke<[projectId: string], string[]>(),
    applyProposed: invoke<[proposalId: string, workspaceSlug: string], ThemeSnapshot>(null, 'scope'),
    discardProposed: invoke<[proposalId: string, workspaceSlug: string], ThemeSnapshot>(null, 'scope'),
    flow: invoke<[request: GenerationRequest], GenerationResult>(),
    generate: invoke<[request: GenerationRequest], GenerationResult>(),
    cancelGeneration: invoke<[requestId: string], boolean>(),
    /** Answers the hand-off record, which travels on unread. */
    prepareBuildHandoff: invoke<[projectId: string, checkpoint: number], unknown>('project', null),
    openHandoff: invoke<[workspaceSlug: string, source: unknown], { projectId: string }>(),
    onStream: push<StudioStreamEvent>(),
  },
  company: {
    chooseWorkingDirectory: invoke<[], string | null>(),
    codebases: invoke<[workspaceSlug: string], CodebaseListing[]>('scope'),
    addCodebase: invoke<[workspaceSlug: string], { ok: boolean; refs: CodebaseListing[] }>('scope'),
    addThemeFiles: invoke<[workspaceSlug: string, codebaseId: string], CodebaseListing | null>('scope', null),
    addThemeDirectories: invoke<[workspaceSlug: string, codebaseId: string], CodebaseListing | null>(
      'scope',
      null,
    ),
    removeThemeSource: invoke<[workspaceSlug: string, codebaseId: string, sourceId: string], CodebaseListing>(
      'scope',
      null,
      null,
    ),
    removeCodebase: invoke<[workspaceSlug: string, codebaseId: string], true>('scope', null),
  },
  notifications: {
    show: invoke<[request: NotificationRequest], void>(),
    setUnread: send<[count: number]>(),
    onOpen: push<{ id: string; route: string }>(),
    status: invoke<[], { lastFailure?: string }>(),
    onFailed: push<{ message: string }>(),
    openSettings: invoke<[], void>(),
  },
  app: {
    setTheme: send<[theme: 'light' | 'dark']>(),
    onNavigate: push<string>(),
  },
} as const

type Table = typeof BRIDGE
type Member<C> =
  C extends Invoke<infer Args, infer Answer>
    ? (...args: Args) => Promise<Answer>
    : C extends Send<infer Args>
      ? (...args: Args) => void
      : C extends Push<infer Payload>
        ? (callback: (payload: Payload) => void) => () => void
        : never
type Group<G extends keyof Table> = { [Name in keyof Table[G]]: Member<Table[G][Name]> }

/** The object `desktop` on the renderer's window; absent in a plain browser. */
export type DesktopBridge = { [G in Exclude<keyof Table, 'app'>]: Group<G> } & Group<'app'> & {
    platform: string
    apiOrigin: string
    apiBase: string
    /** Address of the loader page that every canvas frame of a project starts from. */
    canvasFrameHost(projectId: string): string
  }

export type BridgeGroup = keyof Table
/** "group:operation", the name under which a channel travels. */
export type Channel = { [G in BridgeGroup]: `${G}:${Extract<keyof Table[G], string>}` }[BridgeGroup]
type Entry<C extends Channel> = C extends `${infer G extends BridgeGroup}:${infer Name}`
  ? Table[G][Name & keyof Table[G]]
  : never

type Args<C> = C extends Invoke<infer A, unknown> ? A : C extends Send<infer A> ? A : never
type Answer<C> = C extends Invoke<unknown[], infer A> ? A : never
type Payload<C> = C extends Push<infer P> ? P : never
export type ChannelArgs<C extends Channel> = Args<Entry<C>>
export type ChannelAnswer<C extends Channel> = Answer<Entry<C>>
export type ChannelPayload<C extends Channel> = Payload<Entry<C>>

type OfKind<Kind> = {
  [C in Channel]: Entry<C> extends { kind: Kind } ? C : never
}[Channel]
export type InvokeChannel = OfKind<'invoke'>
export type SendChannel = OfKind<'send'>
export type PushChannel = OfKind<'push'>
