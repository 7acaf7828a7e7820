/*
 * Runs in the worker's own thread: each incoming message goes to the request handler, whose
 * replies are posted back.
 */
import { listen } from '#packages/core/lifetime/listen.ts'
import { AdvancedIndicatorWorker } from './AdvancedIndicatorWorker.ts'
import type { AdvancedIndicatorRequest } from './messages.ts'

const worker = new AdvancedIndicatorWorker((reply) => self.postMessage(reply))

listen(self, 'message', (event: MessageEvent<AdvancedIndicatorRequest>) => worker.handleAdvancedRequest(event.data))
