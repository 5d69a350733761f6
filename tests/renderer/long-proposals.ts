// A proposal of every type, with titles, links and paths that are longer than any place for them.
import {
  type ActionDefinition,
  type ActionKind,
  allowRunAction,
  answerAction,
  approvePlanAction,
  caseAction,
  changePlanAction,
  changeRuleAction,
  generateMediaAction,
  leadMessageAction,
  operationAction,
  type PayloadOf,
  publishPostAction,
  runAdAction,
  startBuildAction,
} from '@quorvane/operating-contracts'
import { z } from 'zod'

export const LONG_TITLE =
  'Call every harbour master who reads no e-mail in winter, on a Friday morning and before the boaters'
const LINK = `https://marinas.example.com/${'berths-and-prices/'.repeat(9)}?season=spring`
const PATH = `/home/ida/company/${'harbour_bookings_and_payments/'.repeat(6)}src`
const WORDS = `As ${LINK} says, we close their account and delete their bookings in ${PATH} at once.`

const DAY = '2030-01-01T00:00:00Z'
const ID = '0b9e1c52-7d0f-4f0a-9a52-0c1d2e3f4a5b'
const DIGEST = 'd'.repeat(64)
const SOCIAL = { platform: 'instagram', accountId: 'a' }

const task = (title: string, content: string) => ({ rootId: 'r', title, content, tasksHash: DIGEST })
const plan = {
  artifactId: 'a',
  versionId: 'v',
  title: LONG_TITLE,
  role: 'canonical' as const,
  parentArtifactId: null,
  lane: null,
  content: `# ${LONG_TITLE}\n\nThe letter comes first.\n\n${WORDS}\n\n- \`${PATH}\`\n\n| Step | Where |\n|---|---|\n| Letter | ${LINK} |`,
  contentHash: DIGEST,
  briefStamp: 'b',
}

const payloads: { [Kind in ActionKind]: PayloadOf<Kind> } = {
  approve_initiative_plan: {
    initiativeTitle: LONG_TITLE,
    briefStamp: 'b',
    contract: { target: WORDS, closeCondition: WORDS },
    plans: [plan, { ...plan, role: 'subplan', lane: 'sales' }],
    trees: [task(LONG_TITLE, `# ${LONG_TITLE}\n\n${WORDS}`)],
  },
  change_initiative_plan: {
    summary: WORDS,
    initiativeTitle: LONG_TITLE,
    edits: [
      {
        op: 'update',
        recordId: 't',
        title: `${LONG_TITLE} ${PATH}`,
        changes: { description: { before: WORDS, after: `- ${WORDS}\n  1. ${WORDS}` } },
      },
      { op: 'archive', recordId: 'u', title: LINK },
    ],
    titles: {},
  },
  execute_workspace_mcp: {
    preparationId: ID,
    preparationVersionId: ID,
    preparation: {
      schemaVersion: 1,
      workspaceId: ID,
      operationId: ID,
      operationVersionId: ID,
      definition: {
        schemaVersion: 1,
        enabled: true,
        connectionId: ID,
        connectionRevision: DIGEST,
        contract: {
          schemaVersion: 1,
          key: 'creditMarina',
          title: LONG_TITLE,
          description: WORDS,
          targetField: 'marina',
          fields: [
            { key: 'marina', label: LONG_TITLE, required: true, type: 'identity' },
            { key: 'note', label: 'Note', required: true, type: 'text', maxLength: 1000 },
          ],
          effects: ['credit_balance', 'email'],
        },
        tools: { apply: 'creditMarina' },
        schemaHash: DIGEST,
        targetQuery: { queryId: ID, versionId: ID },
        verifiedAt: DAY,
      },
      arguments: { marina: 'marina-1', note: WORDS },
      target: { id: 'marina-1', label: WORDS, revision: null, facts: { contract: LINK }, readAt: DAY },
      preparedAt: DAY,
      expiresAt: DAY,
    },
  },
  start_build: {
    workItemId: 'w',
    title: LONG_TITLE,
    description: WORDS,
    outcome: `| Page | Folder |\n|---|---|\n| ${LINK} | \`${PATH}\` |`,
    acceptanceCriteria: `\`\`\`\n${WORDS}\n\`\`\`\n\n${'- '.repeat(49)}${WORDS}\n\n${'> '.repeat(49)}${WORDS}`,
    workingDirectory: PATH,
    design: { id: 'd', title: LONG_TITLE },
  },
  update_operating_document: {
    slug: 'letters',
    title: LONG_TITLE,
    scope: 'workspace',
    archive: false,
    reason: WORDS,
    sources: [],
    before: `1. ${WORDS}`,
    after: `1. ${WORDS}\n2. ${WORDS}`,
  },
  act_on_case: {
    toolInput: {
      caseId: 'c',
      caseTitle: LONG_TITLE,
      customer: `${'ida'.repeat(30)}@example.com`,
      command: { kind: 'send_reply', content: WORDS },
      draftEventId: 'd',
      sourceRevision: 'r',
    },
  },
  send_lead_message: {
    leadId: 'l',
    draftId: 'd',
    letter: {
      to: `${'ida'.repeat(30)}@example.com`,
      subject: LONG_TITLE,
      text: WORDS,
      answers: null,
      messageId: 'm',
    },
  },
  answer_on_network: {
    ...SOCIAL,
    threadId: 't',
    to: 'ida'.repeat(30),
    text: WORDS,
    goesTo: { kind: 'conversation', conversationId: 'c' },
  },
  publish_social_post: {
    postId: 'p',
    connectionId: 'c',
    reason: WORDS,
    labels: { a: `@${'havn'.repeat(30)}` },
    intent: {
      text: WORDS,
      media: [],
      destinations: [{ ...SOCIAL, caption: WORDS, settings: {} }],
      time: { kind: 'on_approval' },
    },
  },
  run_ad: {
    adId: 'ad',
    intent: {
      op: 'launch',
      accountId: 'a',
      adAccountId: 'b',
      dailyBudgetCents: 1000,
      endsAt: DAY,
      headline: 'Berths',
      body: WORDS,
      linkUrl: LINK,
      callToAction: 'BOOK_TRAVEL',
      mediaId: 'm',
      audience: { kind: 'saved', audienceId: 's', name: LONG_TITLE },
      missionId: null,
    },
    labels: { name: LONG_TITLE, creative: WORDS, account: LINK, adAccount: PATH, platform: 'instagram' },
    ad: null,
    maxSpendCents: 4500,
    currency: 'EUR',
    reason: WORDS,
  },
  generate_media: {
    request: {
      title: LONG_TITLE,
      prompt: WORDS,
      model: 'seedance-2.0',
      mode: 'text-to-video',
      durationSeconds: 4,
      resolution: '720p',
      aspectRatio: '9:16',
      generateAudio: false,
      referenceMediaIds: [],
    },
    quote: { estimatedCostCents: 1234, basis: '', pricedAt: DAY },
  },
  allow_creative_run: {
    runTitle: LONG_TITLE,
    allowance: {
      version: 1,
      scope: 'run',
      subjectId: 'r',
      subjectVersionId: 'v',
      maxCostCents: 4500,
      maxAttempts: 3,
      allowedModels: ['seedance-2.0'.repeat(8)],
      referenceMediaIds: [],
      referenceHashes: {},
      formatVersionIds: [],
      expiresAt: DAY,
    },
  },
  // As an earlier version wrote an ad.
  unknown: { reason: WORDS, place: PATH },
}

const DEFINITIONS: { [Kind in ActionKind]: ActionDefinition } = {
  approve_initiative_plan: approvePlanAction,
  change_initiative_plan: changePlanAction,
  execute_workspace_mcp: operationAction,
  start_build: startBuildAction,
  update_operating_document: changeRuleAction,
  act_on_case: caseAction,
  send_lead_message: leadMessageAction,
  answer_on_network: answerAction,
  publish_social_post: publishPostAction,
  run_ad: runAdAction,
  generate_media: generateMediaAction,
  allow_creative_run: allowRunAction,
  unknown: { ...runAdAction, payload: z.record(z.string(), z.unknown()) },
}

export const longProposals = (Object.keys(payloads) as ActionKind[]).map(kind => ({
  kind,
  definition: DEFINITIONS[kind],
  payload: payloads[kind],
}))
