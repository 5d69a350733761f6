/** Tells whoever doesn't see the card appear. It stands there before anything is asked: only changes are read aloud. */
export const PromptsTold = ({ count }: { count: number }) => (
  <p role="status" className="only-read-aloud">
    {count === 1 && 'An agent waits for your answer.'}
    {count > 1 && `Agents wait for ${count} answers.`}
  </p>
)
