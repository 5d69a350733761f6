import type { InitiativeAd, SocialPost } from '@quorvane/api-server'
import { type ReactNode, useState } from 'react'
import { useNavigate } from 'react-router'
import { ConfirmDialog } from '../../../components/ConfirmDialog.tsx'
import { useInitiativeAds } from '../../../data/ads.data.ts'
import { hasEnded } from '../../../data/builds.model.ts'
import type { MissionDetail } from '../../../data/initiative-room.model.ts'
import { useSocialPosts } from '../../../data/social.data.ts'
import { failureMessage } from '../../../lib/errors.ts'
import { useScope } from '../../../lib/scope.ts'
import { useWorkspace } from '../../../lib/workspace.tsx'
import { useInRoom } from './in-room.ts'

export type Confirmed = 'abandon' | 'restart' | 'archive'

/** Names what goes down with the initiative. */
function abandonText({ builds }: MissionDetail): string {
  const open = builds.filter(build => !hasEnded(build)).map(({ title }) => title)
  if (open.length === 0) return 'Its work stops here. No Build is open.'
  const these = open.length === 1 ? 'This Build is' : 'These Builds are'
  return `Its work stops here. ${these} cancelled with it: ${open.join(', ')}.`
}

/** Ads are stopped at their networks, each for itself: whoever abandons what they are for must know that they still cost. */
function abandonedAds(ads: readonly InitiativeAd[]): string {
  const running = ads.filter(({ status }) => status === 'active').map(({ name }) => name)
  return running.length
    ? ` Its ads go on and cost money until you pause them in Growth: ${running.join(', ')}.`
    : ''
}

const WORDS_OF_POST = 60

/** Approved posts wait at the publishing service, which knows no initiative. */
function abandonedPosts(posts: readonly SocialPost[], missionId: string): string {
  const scheduled = posts
    .filter(post => post.missionId === missionId && post.status === 'scheduled')
    .map(
      ({ intent: { text } }) => `“${text.slice(0, WORDS_OF_POST)}${text.length > WORDS_OF_POST ? '…' : ''}”`,
    )
  return scheduled.length
    ? ` Its scheduled posts still go out unless you cancel them in Growth: ${scheduled.join(', ')}.`
    : ''
}

/** Asks before the steps that can't be taken back. */
export function Confirmation({ what, onClose }: { what: Confirmed; onClose(): void }) {
  const { mission, actions } = useInRoom()
  const navigate = useNavigate()
  const { id } = mission
  const { ads } = useInitiativeAds(what === 'abandon' ? id : null)
  const { posts } = useSocialPosts(what === 'abandon')
  const isSetUp = useWorkspace()?.setupComplete
  switch (what) {
    case 'abandon':
      return (
        <Asked
          title="Abandon initiative"
          description={abandonText(mission) + abandonedAds(ads) + abandonedPosts(posts, id)}
          act={() => actions.close(id)}
          onDone={onClose}
          onClose={onClose}
        />
      )
    case 'restart':
      return (
        <Asked
          title="Restart intake"
          description={
            isSetUp
              ? 'This conversation is archived with its goals, and a new intake starts. The company document stays.'
              : 'The company document, setup choices and checks are deleted, and this conversation is archived with its goals. Intake starts again from nothing.'
          }
          act={() => actions.restartIntake(id)}
          onDone={next => navigate(`/initiatives/${next}`)}
          onClose={onClose}
        />
      )
    case 'archive':
      return (
        <Asked
          title="Archive discussion"
          description="This discussion moves to the archived list. Its messages, notes, and provider history stay available."
          act={() => actions.close(id)}
          onDone={() => navigate('/company/discussions')}
          onClose={onClose}
        />
      )
    default:
      return what satisfies never
  }
}

function Asked<Result>({
  title,
  description,
  act,
  onDone,
  onClose,
}: {
  /** Also the label of its button. */
  title: string
  description: ReactNode
  act(): Promise<Result>
  onDone(result: Result): void
  onClose(): void
}) {
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const isHere = useScope()
  async function confirm() {
    const stillHere = isHere()
    setBusy(true)
    setError(null)
    try {
      const result = await act()
      if (stillHere()) onDone(result)
      else onClose()
    } catch (cause) {
      setError(failureMessage(cause, 'That did not work. Try again.'))
    }
    setBusy(false)
  }
  return (
    <ConfirmDialog
      title={title}
      description={description}
      confirmLabel={title}
      busy={busy}
      error={error}
      onConfirm={confirm}
      onClose={onClose}
    />
  )
}
