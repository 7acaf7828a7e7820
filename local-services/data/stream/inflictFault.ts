/*
 * Turns a fault into what an open stream shows of it: a bar event, a control frame or the stream's
 * end. Frames are only put here, so the caller has to flush them.
 */
import type { Fault } from '#local-services/data/faults/Fault.ts'
import type { Faults } from '#local-services/data/faults/Faults.ts'
import { freshnessOf } from './freshness.ts'
import type { StreamConnection } from './StreamConnection.ts'

/**
 * Applies a newly added fault to an open stream. Kinds that are not handled here are looked up where they take effect.
 */
export function inflictFault(connection: StreamConnection, fault: Fault, faults: Faults, nowMs: number): void {
  const { outlet } = connection
  switch (fault.kind) {
    // Bar faults go through the connection, because their events need a sequence number and a
    // cursor.
    case 'correctedBar':
      return connection.repeatBar(fault, fault.startMs, nowMs)
    case 'invalidatedBar':
      return connection.invalidateBar(fault, fault.startMs, nowMs)
    case 'status':
      // The state is read from the list, so the fault must have been added to it before this call.
      return outlet.put('status', freshnessOf(faults))
    case 'resync': {
      const { shards, instrumentId, restart } = fault
      const action = restart ? 'restart_without_resume' : 'reload_kline'
      return outlet.put('resync_required', { reason: 'requested_fault', channel: 'bar', action, shards, instrumentId })
    }
    case 'errorFrame': {
      const { code, retryAfterMs, action } = fault
      return outlet.put('error', { code, message: 'A test asked for this error.', retryAfterMs, action })
    }
    case 'cut':
      return outlet.dispose()
    default:
  }
}
