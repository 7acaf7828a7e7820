/*
 * Hands the page's messages to one ScriptWorker and posts its replies.
 */
import { listen } from '#packages/core/lifetime/listen.ts'
import type { ScriptWorkerReply } from './scriptMessages.ts'
import { ScriptWorker } from './ScriptWorker.ts'

const worker = new ScriptWorker((reply) => self.postMessage(reply))

listen(self, 'message', (event: MessageEvent<unknown>) => worker.receive(event.data))
// Sent last, once the listener above can take requests.
self.postMessage({ type: 'loaded' } satisfies ScriptWorkerReply)
