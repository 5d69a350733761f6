/*
 * Holds six support cases as plain data, from a settled question about an invoice to a double
 * booking that is still open. sampleCases walks through them in order and turns the talk into
 * messages, an investigation into a run of the support agent, a draft into an event of the
 * founder, and the closing word into a resolved state and its outcome. The optional parts that a
 * story has decide which of these steps happen. Times are minutes before the present, so the cases
 * look equally old whenever the sample is made.
 */
import { DAY, HOUR } from './scene.ts'

/**
 * A smaller number is a later line: in the first story the customer writes at 12 * DAY and support
 * answers at 12 * DAY - 95, which is 95 minutes afterwards.
 */
type Line = [author: 'customer' | 'support', minutesAgo: number, content: string]

/**
 * sampleCases takes out talk, investigation, closed and draft by name and hands on the rest to
 * receiveCase, so a field added here reaches it as well unless it is taken out there too. The
 * investigation goes whole to report_case, and its open record type means that a misspelt field in
 * it is not caught by the compiler.
 */
interface Story {
  title: string
  customerRef: string
  topic: string
  /**
   * Any string fits the type; the stories use low, normal and high.
   */
  severity: string
  /**
   * Has to hold at least one line and run from the oldest to the newest, because the last line's
   * time is taken as the latest. An investigation is placed 5 minutes after it and a draft 20, so
   * the last line must be older than that, or the clock would be set ahead of the present. For the
   * winter bookings the last line is at 1 * DAY, which puts the draft at DAY - 20.
   */
  talk: Line[]
  /** What the support agent found. */
  investigation?: { summary: string } & Record<string, unknown>
  /** What the founder began to answer. */
  draft?: string
  /** How it ended. */
  closed?: string
}

/** The earliest first. */
export const CASES: Story[] = [
  {
    title: 'Invoice in French for our accountant',
    customerRef: 'Port de Honfleur',
    topic: 'Billing',
    severity: 'low',
    talk: [
      ['customer', 12 * DAY, 'Our accountant asks for the March invoice in French. Is that possible?'],
      [
        'support',
        12 * DAY - 95,
        'It is: under Settings, Invoices you can now choose the language. I have sent you the March one in French as well.',
      ],
      ['customer', 11 * DAY, 'Parfait, merci!'],
    ],
    closed: 'customer_confirmed',
  },
  {
    title: 'Old map tiles at Marina Ærø',
    customerRef: 'Marina Ærø',
    topic: 'Harbour map',
    severity: 'low',
    talk: [
      ['customer', 6 * DAY, 'The new pier is still missing on our map. Everyone else seems to have it.'],
      ['support', 6 * DAY - 40, 'Please reload the map once while you are online. The pier is there now.'],
    ],
    closed: 'fixed',
  },
  {
    title: 'Support report',
    customerRef: 'Jonas Lind',
    topic: 'Bookings',
    severity: 'normal',
    talk: [
      [
        'customer',
        4 * DAY,
        'Hi there, can I book a berth for a trimaran? It is 9 metres wide, and the form stops at 6.',
      ],
      [
        'support',
        4 * DAY - 180,
        'Not in the form yet, but I have booked two berths side by side for you at the price of one and a half. Does that work?',
      ],
    ],
  },
  {
    title: 'Can we take bookings for the winter?',
    customerRef: 'Fjällbacka Hamn',
    topic: 'Bookings',
    severity: 'normal',
    talk: [
      [
        'customer',
        2 * DAY,
        'Eleven boats would like to stay from October to April. Can the calendar do months instead of nights?',
      ],
      ['support', 2 * DAY - 60, 'Not yet. How do you take these bookings today, and what do you charge?'],
      [
        'customer',
        1 * DAY,
        'On paper. 4,200 kronor for the winter, half of it when they book.\n\nThe list hangs in the office, and last year two boats were on it twice.',
      ],
    ],
    draft:
      'Thank you, that helps. For this winter you can enter each boat as one long booking: open the calendar, choose the first night, and type the last one instead of dragging. ',
  },
  {
    title: 'Refund for a stay that I only moved',
    customerRef: 'Ida Krogh',
    topic: 'Payments',
    severity: 'normal',
    talk: [
      [
        'customer',
        9 * HOUR,
        'Hello! I moved my stay at Svendborg from Friday to Saturday. Now I paid twice and the refund takes five days? Please help.',
      ],
    ],
    investigation: {
      summary:
        'Ida was charged twice because moving a stay cancels it and books a new one. The refund of 38 € is on its way and arrives within five days. Four boaters wrote the same since the release.',
      nextStep: 'Answer Ida, and let a moved stay keep its payment.',
      disposition: 'needs_reply',
      verification: { status: 'verified' },
      evidence: [
        'The refund of 38.00 € was created a minute after the new booking.',
        'Moving a stay calls the cancellation first, with its refund, and then a new payment.',
      ],
      founderQuestions: ['May support refund such double charges at once from now on, up to 50 €?'],
      reply:
        'Hi Ida,\n\nyour new stay is booked, and the 38 € for Friday are on their way back: they arrive within five days. I’m sorry for the double charge. We are changing this, so that a moved stay keeps its payment.',
      productWork: {
        title: 'Keep the payment when a stay is moved',
        description:
          'Moving a stay cancels it and books a new one, so boaters pay twice and wait for a refund.',
        acceptanceCriteria: 'Moving a stay to a night of the same price charges nothing and refunds nothing.',
      },
    },
  },
  {
    title: 'Two boats on berth 14',
    customerRef: 'Svendborg Havn',
    topic: 'Bookings',
    severity: 'high',
    talk: [
      [
        'customer',
        3 * DAY,
        'On Sunday two boats came with a booking for berth 14. We found a place for both, but it was not nice.',
      ],
      [
        'support',
        3 * DAY - 30,
        'I’m sorry. I see both bookings, made within the same second. We are looking into how that could happen.',
      ],
      [
        'customer',
        2 * HOUR,
        'It happened again this morning: two boats with a booking for berth 14. One of them is now at the fuel pier.',
      ],
    ],
    investigation: {
      summary:
        'Two boaters can still pay for the same berth when both press “Book” while the other pays. The berth is only held once the payment is confirmed.',
      nextStep: 'Find out whether the hold of ten minutes reached Svendborg.',
      disposition: 'needs_work',
      diagnosis: 'suspected_bug',
      verification: {
        status: 'needs_evidence',
        notes: [
          'Whether Svendborg runs the version that holds a berth during the payment.',
          'The times of both payments of this morning.',
        ],
      },
    },
  },
]
