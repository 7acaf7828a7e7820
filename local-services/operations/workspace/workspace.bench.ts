import { once } from 'node:events'
import { get, type IncomingMessage } from 'node:http'
import { TestServices } from '#local-services/services.testing.ts'
import { SYNCABLE_STORE_KEYS } from '#packages/core/storage/storeKeys.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { fillSyncedKeys } from './workspace.testing.ts'

const services = await TestServices.open()
const { id, token } = await services.register()
const docs = services.operations.documentsOf(id)
fillSyncedKeys(docs)

await compareSpeed({
  name: `all ${SYNCABLE_STORE_KEYS.length} synced keys of 4 MiB each, over HTTP, against reading the same bytes`,
  goal: 1.5,
  subject: async () => {
    const headers = { Authorization: `Bearer ${token}` }
    const [reply] = await once(get(services.pageOrigin + OPERATIONS_ROUTES.sync, { headers, agent: false }), 'response')
    await once((reply as IncomingMessage).resume(), 'end')
  },
  baseline: () => {
    let bytes = 0
    for (const key of SYNCABLE_STORE_KEYS) bytes += docs.getText('store', key)!.json.length
    return bytes
  },
})
await services.close()
