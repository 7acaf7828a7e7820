import { SnapshotCache } from '#market-data/facade/SnapshotCache.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'

/**
 * For data that changes a few times a day. It answers with an expired copy while the service can't, which
 * `marketSnapshotCache.ts` never does.
 */
export let referenceSnapshotCache = new SnapshotCache()

onStartFresh(() => (referenceSnapshotCache = new SnapshotCache()))
