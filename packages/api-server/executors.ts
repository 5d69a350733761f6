import { adRunner } from './ads/ad-runner.ts'
import { buildStarter } from './builds/build-starter.ts'
import { operationRunner } from './business-operations/operation-runner.ts'
import { caseActor } from './cases/case-actor.ts'
import { videoGenerator } from './creative/generate-video.ts'
import type { Executor } from './decisions/executor.ts'
import { networkAnswerer } from './inbox/network-answerer.ts'
import { ruleChanger } from './operating-documents/rule-changer.ts'
import { runAllower } from './productions/allowance.ts'
import { leadMessenger } from './sales/lead-messenger.ts'
import { postPublisher } from './social/post-publisher.ts'
import { planApprover } from './work/plan-approver.ts'
import { planChanger } from './work/plan-changer.ts'

export const EXECUTORS: Executor[] = [
  planApprover,
  planChanger,
  buildStarter,
  ruleChanger,
  operationRunner,
  caseActor,
  leadMessenger,
  networkAnswerer,
  postPublisher,
  adRunner,
  videoGenerator,
  runAllower,
]
