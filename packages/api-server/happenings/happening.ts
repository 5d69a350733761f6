// What can become of the things that others point at. Whoever ends, changes or takes up one of them says only that, by
// `happened`. Each domain that points at it says in its own `follower.ts` what it then does, in the same write, and is
// listed in `followers.ts`.
import type { VideoDocument, WorkDocument } from '@quorvane/operating-contracts'
import type { Store, Touch } from '../store/store.ts'

/** Its row, or as much of it as tells which it is: followers read what else they need. */
interface Thing {
  id: string
  workspace_id: string
}

interface Task extends Thing {
  after: WorkDocument
  /** The conversation whose agent did it or asked for it: it needn't be told. */
  by?: string | null | undefined
}

interface ChangedTask extends Task {
  before: WorkDocument
}

export interface Happenings {
  initiative: {
    abandoned: Thing
    /** The founder gave a verdict. */
    resolved: Thing
    /** The founder speaks where the work had ended. */
    reopened: Thing
  }
  /** A talk without a plan; a setup that another one replaced, too. */
  discussion: {
    closed: Thing
  }
  /** Of an agent. */
  turn: {
    ended: Thing
  }
  workingFolder: {
    /** For an initiative. */
    chosen: Thing & { before: string | null; after: string }
  }
  /** Of one change each way that applies is told. */
  task: {
    /** To a plan that was approved before. */
    added: Task
    reworded: ChangedTask
    done: ChangedTask
    /** Cancelled, or archived: nobody wants it any more. */
    dropped: ChangedTask
    /** It was dropped, and isn't any more. */
    wantedAgain: ChangedTask
    /** To another initiative, or into one. */
    moved: ChangedTask
    /** Beneath another task, or beneath none any more. */
    placed: ChangedTask
    /** The plan gives it to the founder. */
    handedOver: ChangedTask
    /** The plan had given it to the founder, and gives it to an agent after all. */
    handedBack: ChangedTask
  }
  build: {
    /** The founder marked it complete. */
    accepted: Thing
    cancelled: Thing
    reopened: Thing
  }
  video: {
    /** In whatever, if only its name. */
    changed: Thing & { before: VideoDocument }
  }
  /** Of a video. */
  scene: {
    removed: Thing & { projectId: string }
  }
  post: {
    /** The founder doesn't want it as it is, or took it back. */
    rejected: Thing
    /** The founder wrote it, or it was sent with their approval. */
    wanted: Thing
  }
  /** In the company's own systems, such as a refund. */
  operation: {
    /** The founder turned it down, or it failed, or nobody knows whether it was done. */
    notDone: Thing & { mission_id: string | null }
  }
  /** On a social network. */
  account: {
    renamed: Thing & { label: string }
  }
  design: {
    approved: Thing & { mission_id: string }
  }
  company: {
    /** Its founder's clock shows another time zone. */
    moved: Thing & { from: string; to: string }
  }
  lead: {
    /** Or archived. */
    lost: Thing
    reopened: Thing
  }
  audience: {
    /** Or archived. */
    paused: Thing
    resumed: Thing
  }
  /** What a customer wrote. */
  case: {
    /** By the founder, or where it came from. */
    closed: Thing
  }
}

type Kind = keyof Happenings
type Way<One extends Kind> = keyof Happenings[One]
type Answer<Told> = 'stays' | ((store: Store, touch: Touch, thing: Told) => void)

/** It answers every way of each kind that it follows, if only that its records stay as they are, and no other kind. */
export type Follower = { [One in Kind]?: { [W in Way<One>]: Answer<Happenings[One][W]> } }

/** Filled once, when the program starts: followers use the domains whose things they follow. */
let followers: Follower[] = []

export function openFollowers(list: Record<string, Follower>) {
  followers = Object.values(list)
}

/** Only inside a write, once the thing's own record says so. Followers act in the order of their list. */
export function happened<One extends Kind, W extends Way<One>>(
  store: Store,
  touch: Touch,
  kind: One,
  way: W,
  thing: Happenings[One][W],
) {
  for (const follower of followers) {
    const answer: Answer<Happenings[One][W]> | undefined = follower[kind]?.[way]
    if (typeof answer === 'function') answer(store, touch, thing)
  }
}
