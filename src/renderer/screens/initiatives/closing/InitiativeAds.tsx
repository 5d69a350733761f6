/*
 * Lists the ads of one initiative as rows with name, platform, budget, spending and state. The
 * hook reads them, `adStatus` turns each status into words and a tone, and `SideRow` lays them
 * out.
 */
import { money, socialPlatformName } from '@quorvane/operating-contracts'
import { Chip } from '../../../components/Chip.tsx'
import { useInitiativeAds } from '../../../data/ads.data.ts'
import { adStatus } from '../../../data/ads.model.ts'
import { SidePanel, SideRow } from './SidePanel.tsx'

/** The ads that run for an initiative; nothing at all where there are none. */
export function InitiativeAds({ missionId }: { missionId: string }) {
  const { ads } = useInitiativeAds(missionId)
  if (ads.length === 0) return null
  return (
    <SidePanel title="Ads" link={{ to: '/growth?tab=ads', label: 'Open ads' }}>
      <ul>
        {ads.map(({ adId, name, platform, status, dailyBudgetCents, spendCents, currency }) => {
          const { label, tone } = adStatus(status)
          // Unknown spending drops out of the detail, while 0 is still shown. With 500 and 1234
          // cents in EUR it reads "€5.00 a day · €12.34 spent".
          return (
            <SideRow
              key={adId}
              title={`${name} · ${socialPlatformName(platform)}`}
              detail={[
                `${money(dailyBudgetCents, currency)} a day`,
                ...(spendCents == null ? [] : [`${money(spendCents, currency)} spent`]),
              ].join(' · ')}
              end={<Chip tone={tone}>{label}</Chip>}
            />
          )
        })}
      </ul>
    </SidePanel>
  )
}
