import { money, socialPlatformName } from '@quorvane/operating-contracts'
import { useState } from 'react'
import { Link, useLocation, useNavigate } from 'react-router'
import { Button, LinkButton } from '../../../components/Button.tsx'
import { ConfirmDialog } from '../../../components/ConfirmDialog.tsx'
import { Field } from '../../../components/fields/Field.tsx'
import { MoneyField } from '../../../components/fields/MoneyField.tsx'
import { SelectField } from '../../../components/fields/SelectField.tsx'
import { Editor } from '../../../components/layout/Room.tsx'
import { TopBar } from '../../../components/layout/TopBar.tsx'
import { Empty, Failed } from '../../../components/ReadState.tsx'
import { Section } from '../../../components/Section.tsx'
import { Skeleton } from '../../../components/Skeleton.tsx'
import words from '../../../components/words.module.css'
import { InitiativeSelect } from '../../initiatives/embed.ts'
import { CONNECT } from '../connect.ts'
import { AdAudienceFields } from './AdAudienceFields.tsx'
import { AdCreativeFields } from './AdCreativeFields.tsx'
import { AdPlaceFields } from './AdPlaceFields.tsx'
import { type AdComposerState, useAdComposer } from './ad-composer.ts'
import styles from './ads.module.css'
import { BoostedPost } from './BoostedPost.tsx'
import { endDayOptions } from './report.ts'

const TITLES = { launch: 'New ad', boost: 'Boost a post', budget: 'Change budget', resume: 'Resume ad' }
const BACK = '/growth?tab=ads'

/** Another address is another ad. */
export const AdComposer = () => <Composer key={useLocation().search} />

function Composer() {
  const composer = useAdComposer()
  const { mode, loading, busy, canPropose, problems, ad, isMissing, connected } = composer
  const [discarding, setDiscarding] = useState(false)
  const navigate = useNavigate()
  const isChange = mode === 'budget' || mode === 'resume'
  const bar = (
    <TopBar
      back={{ to: BACK, label: 'Growth' }}
      title={TITLES[mode]}
      right={
        <>
          {composer.hasEdits ? (
            <Button disabled={busy} onClick={() => setDiscarding(true)}>
              Discard…
            </Button>
          ) : (
            <LinkButton variant="quiet" to={BACK}>
              Cancel
            </LinkButton>
          )}
          <Button
            variant="primary"
            takesFields
            busy={busy}
            disabled={!canPropose || loading}
            onClick={() => void composer.propose()}
          >
            Propose
          </Button>
        </>
      }
    />
  )
  if (loading)
    return (
      <Editor bar={bar}>
        <Skeleton />
      </Editor>
    )
  if (!connected && !problems.length)
    return (
      <Editor bar={bar}>
        <Empty action={<LinkButton to={CONNECT}>Connect an account</LinkButton>}>
          An ad needs a social account, and none is connected.
        </Empty>
      </Editor>
    )
  return (
    <Editor
      bar={bar}
      notices={
        (problems.length > 0 || isMissing) && (
          <>
            {problems.map(problem => (
              <Failed key={problem} error={problem} />
            ))}
            {isMissing && <Failed error="This ad is not one Quorvane can change." />}
          </>
        )
      }
      side={!isMissing && <Budget {...composer} />}
    >
      {isChange && ad && (
        <Section label="Ad">
          {ad.name} · {socialPlatformName(ad.platform)}
        </Section>
      )}
      {mode === 'boost' && <BoostedPost {...composer} />}
      {!isChange && <AdPlaceFields {...composer} />}
      {mode === 'launch' && <AdCreativeFields {...composer} />}
      {!isChange && <AdAudienceFields {...composer} />}
      {mode === 'launch' && (
        <InitiativeSelect
          missionId={composer.form.missionId}
          onChange={missionId => composer.edit({ missionId })}
        />
      )}
      {discarding && (
        <ConfirmDialog
          title={isChange ? 'Discard this change?' : 'Discard this ad?'}
          description="What you entered is deleted."
          confirmLabel="Discard"
          onConfirm={() => {
            composer.discard()
            navigate(BACK)
          }}
          onClose={() => setDiscarding(false)}
        />
      )}
    </Editor>
  )
}

function Budget(composer: AdComposerState) {
  const { mode, form, edit, currency, maximum, issues, needsCeiling, now, zone } = composer
  return (
    <>
      {mode !== 'resume' && (
        <Field label="Daily budget">
          {({ id }) => (
            <span className={styles.perDay}>
              <MoneyField
                id={id}
                ariaLabel="Daily budget"
                currency={currency}
                valueCents={form.dailyCents}
                onChange={dailyCents => edit({ dailyCents })}
              />
              a day
            </span>
          )}
        </Field>
      )}
      {(mode === 'launch' || mode === 'boost') && (
        <SelectField
          label="End date"
          placeholder="End date"
          value={form.endDay}
          options={endDayOptions(now, zone)}
          onChange={endDay => edit({ endDay })}
        />
      )}
      {maximum !== null && (
        <p className={styles.most}>
          Maximum spend <b>{money(maximum, currency)}</b>
        </p>
      )}
      {(issues.length > 0 || needsCeiling) && (
        <Section label="Still missing">
          <ul className={styles.issues}>
            {issues.map(issue => (
              <li key={issue}>{issue}</li>
            ))}
            {needsCeiling && (
              <li>
                {needsCeiling}{' '}
                <Link to={`/settings/ad-spend?currency=${currency}`} className={words.link}>
                  Set a ceiling
                </Link>
              </li>
            )}
          </ul>
        </Section>
      )}
    </>
  )
}
