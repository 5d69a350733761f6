/** A short label to see, and a whole name to hear: the same controls stand once for each measure. */
export const Named = ({ words, name }: { words: string; name: string }) => (
  <>
    <span aria-hidden="true">{words}</span>
    <span className="only-read-aloud">{name}</span>
  </>
)
