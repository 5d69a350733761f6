import { useState } from 'react'

/**
 * Tells whoever doesn't see it that an agent asks, or has done its turn. It stands there before that: only changes are
 * read aloud. Each conversation needs a `key`, or one would speak for the other.
 */
export function PromptsTold({ count, atWork }: { count: number; atWork: boolean }) {
  const [was, setWas] = useState(atWork)
  const [isDone, setDone] = useState(false)
  if (was !== atWork) {
    setWas(atWork)
    setDone(!atWork)
  }
  return (
    <p role="status" className="only-read-aloud">
      {count === 1 && 'An agent waits for your answer.'}
      {count > 1 && `Agents wait for ${count} answers.`}
      {count === 0 && isDone && 'The agent’s turn is over.'}
    </p>
  )
}
