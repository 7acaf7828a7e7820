import { parentPort } from 'node:worker_threads'
import { replyTo, type BacktestRequest } from './runBacktest.ts'

// oxlint-disable-next-line unicorn/require-post-message-target-origin -- A thread's port has no origin.
parentPort!.on('message', (request: BacktestRequest) => parentPort!.postMessage(replyTo(request)))
