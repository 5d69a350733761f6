// How a record is named to an agent: two of one name can be told apart, and one that was renamed is still the same.
// Whatever the server needs to know of it later it reads from the reference beside the words, never from the words.

export interface About {
  /** As the agent's tools call it. */
  kind: 'task' | 'Build' | 'proposal' | 'design' | 'cut' | 'post'
  id: string
  name: string
}

export const mention = ({ kind, id, name }: About) => `${name} (${kind} ${id})`
