/*
 * Offers a button that carries a refused ad's draft into the composer, where useAdAgain keeps it
 * and opens the page.
 */
import type { LaunchDraft } from '@quorvane/operating-contracts'
import { Button } from '../../../components/Button.tsx'
import { useAdAgain } from './ad-composer.ts'

/** For an ad that its network refused. */
export function WriteAnew({ adId, name, refused }: { adId: string; name: string; refused: LaunchDraft }) {
  const begin = useAdAgain(adId)
  return (
    <Button size="small" aria-label={`Write ${name} anew`} onClick={() => begin(refused)}>
      Write anew
    </Button>
  )
}
