// Shapes that several domains answer with. Absent values travel as null, times as ISO 8601 text.

export type JsonObject = { [key: string]: unknown }

export type Engine = 'claude' | 'codex' | 'deepseek'
export type EffortLevel = 'low' | 'medium' | 'high' | 'xhigh' | 'max' | 'ultra'

/** "AwaitingInput" while a turn waits on a prompt, or when it ended waiting for a reply; the last three are final. */
export type RunStatus = 'Queued' | 'Running' | 'AwaitingInput' | 'Completed' | 'Failed' | 'Stopped'
