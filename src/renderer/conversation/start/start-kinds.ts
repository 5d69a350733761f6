// The four conversations that a founder opens, and what the start form asks for each.

export type StartKind = 'build' | 'growth' | 'discussion' | 'initiative'

interface StartTexts {
  form: string
  heading: string | null
  field: string
  placeholder: string
  button: string
  /** Where the button's own words say too little. */
  buttonName?: string
  focused: boolean
  folder: 'required' | 'optional' | 'none'
  documents: boolean
  /** Files say enough without a word. */
  filesAlone: boolean
}

const ACCOMPLISH = 'What do you want to accomplish?'

export const START_KINDS: Record<StartKind, StartTexts> = {
  build: {
    form: 'Start a Build',
    heading: 'What should we build?',
    field: 'Build objective',
    placeholder: 'Describe the defect or change, and what a good result looks like…',
    button: 'Start Build',
    focused: false,
    folder: 'required',
    documents: true,
    filesAlone: true,
  },
  growth: {
    form: 'Start a Growth conversation',
    heading: null,
    field: 'Growth objective',
    placeholder: 'Ask about performance or start a growth conversation…',
    button: 'Start',
    buttonName: 'Start Growth conversation',
    focused: false,
    folder: 'optional',
    documents: false,
    filesAlone: false,
  },
  discussion: {
    form: 'Start a founder discussion',
    heading: ACCOMPLISH,
    field: 'Opening message',
    placeholder: 'What’s on your mind? Explore a question, an idea, or a few unrelated threads…',
    button: 'Start discussion',
    focused: true,
    folder: 'none',
    documents: true,
    filesAlone: false,
  },
  initiative: {
    form: 'Start an Initiative',
    heading: ACCOMPLISH,
    field: 'Initiative objective',
    placeholder: 'Describe the outcome, what prompted it, and any constraints…',
    button: 'Start planning',
    focused: true,
    folder: 'optional',
    documents: true,
    filesAlone: true,
  },
}
