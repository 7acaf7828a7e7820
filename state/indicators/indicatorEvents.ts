/*
 * Declares two page events and gives each a function that emits it on the shared bus, so a caller
 * needs neither the event's name nor its payload's shape.
 */
import { eventBus } from '#services/events/pageEvents.ts'

declare module '#services/events/pageEvents.ts' {
  interface PageEvents {
    'indicator:open-picker': undefined
    /** Without an index, the active chart answers. */
    'indicator:edit-request': { type: string; chartIndex?: number }
  }
}

export function requestIndicatorPicker(): void {
  eventBus.emit('indicator:open-picker')
}

export function requestIndicatorSettings(type: string, chartIndex?: number): void {
  eventBus.emit('indicator:edit-request', { type, chartIndex })
}
