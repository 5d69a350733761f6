// This device's runner in a process of its own, which a test may kill at any moment.
import { startDevice } from './start-device.ts'

const [apiUrl = '', sessionToken = '', root = ''] = process.argv.slice(2)
startDevice({ apiUrl, sessionToken, root }, { onStatus: status => console.log(status) })
