import { parentPort } from 'node:worker_threads'
import { findFills, type FillsRequest } from './findFills.ts'

// oxlint-disable-next-line unicorn/require-post-message-target-origin -- A thread's port has no origin.
parentPort!.on('message', (request: FillsRequest) => parentPort!.postMessage(findFills(request)))
