import type { ActionKind } from '@quorvane/operating-contracts'
import type { FC } from 'react'
import { AdCard } from './AdCard.tsx'
import { AllowanceCard } from './AllowanceCard.tsx'
import { AnswerCard } from './AnswerCard.tsx'
import { BuildCard } from './BuildCard.tsx'
import { CaseCard } from './CaseCard.tsx'
import type { CardProps } from './card-props.ts'
import { LeadMessageCard } from './LeadMessageCard.tsx'
import { OperationCard } from './OperationCard.tsx'
import { PlanCard } from './PlanCard.tsx'
import { PlanChangeCard } from './PlanChangeCard.tsx'
import { PostCard } from './PostCard.tsx'
import { RuleChangeCard } from './RuleChangeCard.tsx'
import { UnknownCard } from './UnknownCard.tsx'
import { VideoCard } from './VideoCard.tsx'

/** How each type of action shows what approving it covers. Whoever adds a type lists its card here. */
export const CARDS: { [Kind in ActionKind]: FC<CardProps<Kind>> } = {
  approve_initiative_plan: PlanCard,
  change_initiative_plan: PlanChangeCard,
  execute_workspace_mcp: OperationCard,
  start_build: BuildCard,
  update_operating_document: RuleChangeCard,
  act_on_case: CaseCard,
  send_lead_message: LeadMessageCard,
  answer_on_network: AnswerCard,
  publish_social_post: PostCard,
  run_ad: AdCard,
  generate_media: VideoCard,
  allow_creative_run: AllowanceCard,
  unknown: UnknownCard,
}
