// This device's runner in a process of its own, which a test may kill at any moment.
import path from 'node:path'
import { startDesktopRunner } from '../runner.ts'
import { staleFolderNotice } from '../stale-folder.ts'

const [apiUrl = '', sessionToken = '', root = ''] = process.argv.slice(2)

startDesktopRunner({
  apiUrl,
  sessionToken,
  deviceId: 'device-1',
  appVersion: '0.1.0',
  capabilities: [],
  onOperation: async () => null,
  turnNotice: ({ request }) => staleFolderNotice(root, request.workingDirectory),
  studio: async function* () {},
  onStatus: status => console.log(status),
  agents: { accountId: 'ada', rootForWorkspace: async id => path.join(root, id) },
})
