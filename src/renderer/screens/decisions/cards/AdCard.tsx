import { type AdAudience, money, type PayloadOf } from '@quorvane/operating-contracts'
import { Fact, Facts } from '../../../components/Facts.tsx'
import { SeenText } from '../../../components/SeenText.tsx'
import { useScheduleZone } from '../../../data/account.data.ts'
import { formatPlanned } from '../../../lib/dates.ts'
import { mediaSrc } from '../../../lib/media-files.ts'
import styles from '../actions.module.css'
import { Covers } from './Covers.tsx'
import type { CardProps } from './card-props.ts'
import { postLink } from './PostCard.tsx'
import { Reason, Written } from './Written.tsx'

export const AdCard = ({ payload, item }: CardProps<'run_ad'>) => {
  const { intent } = payload
  const zone = useScheduleZone()
  return (
    <Covers
      item={item}
      link={intent.op === 'boost' ? postLink(intent.postId) : null}
      words={
        <>
          {intent.op === 'launch' && (
            <img src={mediaSrc(intent.mediaId)} alt="What the ad shows" className={styles.picture} />
          )}
          <Facts>
            {adLines(payload, zone).map(([label, value]) => (
              <Fact key={label} label={label}>
                {label === 'Link' ? <SeenText text={value} /> : <Written text={value} />}
              </Fact>
            ))}
          </Facts>
        </>
      }
    >
      <Reason text={payload.reason} />
    </Covers>
  )
}

const audienceLine = (audience: AdAudience) =>
  audience.kind === 'saved'
    ? audience.name
    : `${audience.countries.join(', ')} · ages ${audience.ageMin}–${audience.ageMax}`

/** Exactly what an approval runs. An ad that is changed keeps what the change doesn't name. */
export function adLines({ intent, labels, ad, currency, maxSpendCents }: PayloadOf<'run_ad'>, zone: string) {
  const given = { ...ad, ...intent }
  const lines: [label: string, value: string | null | undefined | false][] = [
    ['Creative', labels.creative],
    ['Account', labels.account],
    ['Ad account', labels.adAccount],
    ['Audience', given.audience && audienceLine(given.audience)],
    ['Link', intent.op === 'launch' && intent.linkUrl],
    ['Daily budget', given.dailyBudgetCents !== undefined && money(given.dailyBudgetCents, currency)],
    ['Daily budget now', intent.op === 'budget' && ad && money(ad.dailyBudgetCents, currency)],
    // The last minute that it runs: midnight would read as a day more.
    ['Ends', given.endsAt && formatPlanned(Date.parse(given.endsAt) - 1, zone)],
    ['Maximum spend', money(maxSpendCents, currency)],
  ]
  return lines.flatMap(([label, value]) => (value ? [[label, value] as const] : []))
}
