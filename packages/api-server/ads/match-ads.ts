// Which of the networks' ads was started here. A copy that somebody makes there carries our mark too, so the mark counts
// only until the network's own id is known.
import type { NetworkAd } from '../integrations/zernio/ads.ts'
import type { Ad } from './ad.ts'

type Known = Pick<Ad, 'id' | 'provider_ad_id'>

export const onNetwork = (ads: NetworkAd[], { id, provider_ad_id }: Known) =>
  ads.find(one => (provider_ad_id ? one.id === provider_ad_id : one.reference === id))

/** Finds which of the own ads a network's one is. */
export function ownAdFinder(ads: readonly Ad[]) {
  const found = new Map(ads.flatMap(ad => (ad.provider_ad_id ? [[ad.provider_ad_id, ad]] : [])))
  const sought = new Map(ads.flatMap(ad => (ad.provider_ad_id ? [] : [[ad.id, ad]])))
  return ({ id, reference }: Pick<NetworkAd, 'id' | 'reference'>) =>
    found.get(id) ?? sought.get(reference ?? '')
}
