import { adFollower } from './ads/follower.ts'
import { automationFollower } from './automations/follower.ts'
import { buildFollower } from './builds/follower.ts'
import { caseFollower } from './cases/follower.ts'
import { decisionFollower } from './decisions/follower.ts'
import { designFollower } from './designs/follower.ts'
import { insightsFollower } from './insights/follower.ts'
import { observationFollower } from './observations/follower.ts'
import { productionFollower } from './productions/follower.ts'
import { programFollower } from './programs/follower.ts'
import { salesFollower } from './sales/follower.ts'
import { socialFollower } from './social/follower.ts'
import { turnFollower } from './turns/follower.ts'
import { workFollower } from './work/follower.ts'

export const FOLLOWERS = {
  turns: turnFollower,
  builds: buildFollower,
  work: workFollower,
  designs: designFollower,
  decisions: decisionFollower,
  insights: insightsFollower,
  observations: observationFollower,
  programs: programFollower,
  productions: productionFollower,
  automations: automationFollower,
  sales: salesFollower,
  social: socialFollower,
  ads: adFollower,
  cases: caseFollower,
}
