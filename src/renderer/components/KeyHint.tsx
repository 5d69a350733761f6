import floating from './floating.module.css'

/** The shortcut beside its command, at the end of the row. */
export const KeyHint = ({ keys }: { keys: string }) => <kbd className={floating.key}>{keys}</kbd>
