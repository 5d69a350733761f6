import type { GivenSource } from '../turns/given/given-source.ts'

/** The least that a first tool server needs; founders read the whole guide in their window. */
export const TOOL_SERVER = `# How Quorvane reads a company’s own software
Through one tool server, which speaks the Model Context Protocol over streamable HTTP and takes a bearer token. Each tool says in its listing, under \`_meta\`, what Quorvane may use it for. Its answer is one JSON object, as structuredContent or in the first text.
- Numbers: one tool lists and reads them all, with \`{"quorvane/metrics": {"metrics": [{"id": "bookings", "label": "Bookings", "format": "count"}]}}\`. It is given \`metricIds\` and a \`period\` with \`start\` and \`end\`, and answers \`{"generatedAt": "2026-01-05T09:00:00Z", "readings": [{"metricId": "bookings", "value": 12, "status": "complete"}]}\`.
- Customers’ conversations: a tool with \`{"quorvane/support": {"does": "list"}}\`. It is given nothing, the \`cursor\` of its last answer, or the id of one \`conversation\`, and answers \`{"conversations": [{"id": "17", "subject": "A second berth", "customer": "Ada", "messages": [{"id": "m1", "author": "customer", "content": "Can I add a berth?", "at": "2026-01-05T09:00:00Z"}]}], "cursor": "1842", "more": false}\`.

The founder connects it in Quorvane, under “Company tool server” in Settings → Integrations or in Setup, with its token and its address: \`https://\`, or \`http://127.0.0.1\` where it runs on this computer. “What a server can offer” there tells the rest: tables, replies, operations, and a whole server to begin with. Ask the founder to paste that text where you need it.`

/** A Build from a setup brief sees neither the guide nor the conversation that wrote the brief. */
export const setupSituation: GivenSource = (store, { id, workspace_id }) =>
  store.get(
    `SELECT 1 FROM links WHERE workspace_id = ? AND kind = 'workspace_setup_build' AND ref = ?`,
    workspace_id,
    id,
  )
    ? { text: TOOL_SERVER, sources: [] }
    : null
