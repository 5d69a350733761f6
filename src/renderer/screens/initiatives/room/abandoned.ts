// Whoever abandons an initiative reads before what stops with it, and what goes on although nobody wants it any more.
import type { CreativeRunSummary } from '@quorvane/api-server'
import { useInitiativeAds } from '../../../data/ads.data.ts'
import { hasEnded } from '../../../data/builds.model.ts'
import { useCreativeRuns } from '../../../data/creative-runs.data.ts'
import type { MissionDetail } from '../../../data/initiative-room.model.ts'
import { useContentPrograms } from '../../../data/programs.data.ts'
import { useSocialPosts } from '../../../data/social.data.ts'
import { cancelledBuilds } from './cancelled-builds.ts'

const WORDS_OF_POST = 60
const opening = (text: string) => `“${text.slice(0, WORDS_OF_POST)}${text.length > WORDS_OF_POST ? '…' : ''}”`

const isUnderWay = ({ state }: CreativeRunSummary) => state !== 'paused' && state !== 'ready'

const named = (what: string, names: string[]) => (names.length ? `${what}: ${names.join(', ')}.` : '')

export function useAbandoned({ id, builds, setup }: MissionDetail, isAsked: boolean): string {
  const { ads } = useInitiativeAds(isAsked ? id : null)
  const { posts } = useSocialPosts(isAsked)
  const { runs } = useCreativeRuns(isAsked)
  const { programs } = useContentPrograms(isAsked)
  const isOurs = ({ missionId }: { missionId?: string | null }) => missionId === id
  const series = programs.filter(({ document }) => document.state === 'active' && isOurs(document))
  return [
    'Its work stops here.',
    cancelledBuilds(builds.filter(build => !hasEnded(build))) || 'No Build is open.',
    named(
      'Its videos under way are paused',
      runs.filter(run => isOurs(run) && isUnderWay(run)).map(({ title }) => title),
    ),
    named(
      'Its content programs are paused',
      series.map(({ document }) => document.title),
    ),
    // Ads and posts stand at their networks and services, which know no initiative.
    named(
      'Its ads go on and cost money until you pause them in Growth',
      ads.filter(({ status }) => status === 'active').map(({ name }) => name),
    ),
    named(
      'Its scheduled posts still go out unless you cancel them in Growth',
      posts
        .filter(post => isOurs(post) && post.status === 'scheduled')
        .map(({ intent: { text } }) => opening(text)),
    ),
    named(
      'Its automations go on until you switch them off',
      setup.filter(({ kind, enabled }) => kind === 'automation' && enabled).map(({ name }) => name),
    ),
  ]
    .filter(Boolean)
    .join(' ')
}
