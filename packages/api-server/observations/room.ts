import { readDocument } from '../artifacts/read-document-tool.ts'
import { restAfter } from '../automations/rest.ts'
import { toldBefore } from '../automations/situation/told-before.ts'
import { readCases } from '../cases/read-cases-tool.ts'
import type { Room } from '../conversations/room.ts'
import { readMetricsTool } from '../insights/read-metrics-tool.ts'
import { readPosthogTool } from '../insights/read-posthog-tool.ts'
import { recordReading } from '../insights/record-reading-tool.ts'
import { readSales } from '../sales/read-sales-tool.ts'
import { checkAgain, endOfCheck, isCheck, isQuiet } from './end-check.ts'
import { observation } from './instructions.ts'
import { reportCheck } from './report-check-tool.ts'
import { observationSituation } from './situation.ts'

/** All checks of an observation are shown in its one room. */
export const observationRoom: Room = {
  kind: 'observation',
  entity: 'observation',
  path: '/observe',
  shownWithSubject: true,
  waits: true,
  instructions: observation,
  guidance: ['decision-rules'],
  situation: [observationSituation, toldBefore],
  tools: [readDocument, readMetricsTool, readPosthogTool, recordReading, reportCheck, readSales, readCases],
  wayOn: (store, { id }) => ({
    // A new check answers no question.
    again: isCheck(store, id) ? 'Press “Check now” to try again.' : 'Send a message to go on.',
    withOtherModel: 'Choose another model under “Edit”, then press “Check now”.',
  }),
  // The source says something else by then.
  resumes: (store, { id }) => !isCheck(store, id),
  endOf: endOfCheck,
  ended(store, conversation, run, end) {
    const isKnown = restAfter(store, conversation, run, end) || checkAgain(store, run.id, end)
    return { quiet: isKnown || isQuiet(store, run.id, end) }
  },
}
