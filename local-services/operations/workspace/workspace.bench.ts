/*
 * Compares the time of a full sync snapshot over HTTP with that of reading the same stored bytes
 * directly. One account is filled first. Each run of the subject then sends the address and token
 * to a worker, which discards the body and reports once it has ended.
 */
import { once } from 'node:events'
import { Worker } from 'node:worker_threads'
import { TestServices } from '#local-services/services.testing.ts'
import { SYNCABLE_STORE_KEYS } from '#packages/core/storage/storeKeys.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { fillSyncedKeys } from './workspace.testing.ts'

const services = await TestServices.open()
const { id, token } = await services.register()
const docs = services.operations.documentsOf(id)
fillSyncedKeys(docs)

/** In a thread of its own, as a page is in a process of its own. */
const client = new Worker(
  `const { parentPort } = require('node:worker_threads')
  parentPort.on('message', ([address, token]) => {
    const headers = { Authorization: 'Bearer ' + token }
    require('node:http').get(address, { headers, agent: false }, (reply) => {
      reply.resume().on('end', () => parentPort.postMessage(reply.complete))
    })
  })`,
  { eval: true },
)

await compareSpeed({
  name: `all ${SYNCABLE_STORE_KEYS.length} synced keys of 4 MiB each, over HTTP, against reading the same bytes`,
  goal: 1.5,
  subject: () => {
    client.postMessage([services.pageOrigin + OPERATIONS_ROUTES.sync, token])
    // The listener is added in the same turn in which the message is sent, so the reply cannot
    // come before it.
    return once(client, 'message')
  },
  baseline: () => {
    let bytes = 0
    for (const key of SYNCABLE_STORE_KEYS) bytes += docs.getText('store', key)!.json.length
    return bytes
  },
})
// A running worker would keep the process alive.
await client.terminate()
await services.close()
