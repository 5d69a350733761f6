import { keepAdsInLine } from './ads/follow-ads.ts'
import { keepTime } from './automations/begin-due-runs.ts'
import { importNews, keepCasesCurrent } from './cases/keep-cases-current.ts'
import type { Services } from './context.ts'
import { keepGenerating } from './creative/follow-generations.ts'
import { keepDispatching } from './decisions/execution.ts'
import { keepMeasured, measureAll } from './insights/keep-measured.ts'
import { keepConnectionsChecked } from './integrations/keep-checked.ts'
import { keepObserving } from './observations/begin-check.ts'
import { keepReleasing } from './productions/release-takes.ts'
import { keepProducing } from './programs/keep-producing.ts'
import { keepRepliesRead, readAllReplies } from './sales/sync-replies.ts'
import { keepPostsCurrent } from './social/follow-posts.ts'

/** Begins all that the server does by itself, each now and then again and again; answers how to end it. */
export function startClocks(services: Services, mailBriefs?: () => Promise<void>): () => void {
  let isStopped = false
  const readings = [importNews, readAllReplies, measureAll].map(read => () => read(services, () => isStopped))
  const clocks = [
    keepTime(services.store, readings, mailBriefs),
    keepCasesCurrent(services),
    keepRepliesRead(services),
    keepDispatching(services),
    keepConnectionsChecked(services),
    keepPostsCurrent(services),
    keepAdsInLine(services),
    keepObserving(services),
    keepGenerating(services),
    keepReleasing(services),
    keepProducing(services),
    keepMeasured(services),
  ]
  return () => {
    isStopped = true
    for (const stop of clocks) stop()
  }
}
