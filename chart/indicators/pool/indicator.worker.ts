/*
 * Connects an `IndicatorWorker` to the worker's global scope, passing messages in and replies out.
 * The listener is attached before `loaded` is posted, so whoever waits for that notice can send at
 * once.
 */
import { listen } from '#packages/core/lifetime/listen.ts'
import { IndicatorWorker } from './IndicatorWorker.ts'
import type { IndicatorWorkerMessage } from './workerMessages.ts'

const worker = new IndicatorWorker((reply, transfer) => self.postMessage(reply, transfer))

listen(self, 'message', (event: MessageEvent<unknown>) => worker.receive(event.data))
self.postMessage({ type: 'loaded' } satisfies IndicatorWorkerMessage)
