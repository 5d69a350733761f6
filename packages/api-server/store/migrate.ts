// Runs on a thread of its own, see migrate-aside.ts.
import { workerData } from 'node:worker_threads'
import { Store } from './store.ts'

new Store(workerData, () => new Date()).close()
