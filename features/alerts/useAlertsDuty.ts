// What the workbench needs of alerts before any of their code has loaded.
import { useEffect } from 'react'
import { afterFirstBars } from '#chart/host/firstBars.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'

declare module '#services/events/pageEvents.ts' {
  interface PageEvents {
    /** Shows the alerts panel. Its editor opens too when `setAlertPrefill` was called. */
    'open-alert-create': undefined
  }
}

const log = createLogger('Alerts')

export function useAlertsDuty(): void {
  useEffect(() => {
    const duty = new Owner()
    afterFirstBars()
      .then(() => import('./startAlerts.ts'))
      .then(
        ({ startAlerts }) => duty.isDisposed || duty.own(startAlerts()),
        (error) => log.error('Alerts could not be loaded', error),
      )
    return () => duty.dispose()
  }, [])
}
