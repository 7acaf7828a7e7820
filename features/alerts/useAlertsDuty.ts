// What the workbench needs of alerts before any of their code has loaded.
import { useEffect } from 'react'
import { importWithTexts } from '#app/i18n/i18n.ts'
import { afterFirstBars } from '#chart/host/firstBars.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'

declare module '#services/events/pageEvents.ts' {
  interface PageEvents {
    /** Shows the alerts panel. Its editor opens too when `setAlertPrefill` was called. */
    'open-alert-create': undefined
  }
}

export function useAlertsDuty(): void {
  useEffect(() => {
    const duty = new Owner()
    void afterFirstBars()
      .then(() => importWithTexts(() => import('./startAlerts.ts')))
      .then(({ startAlerts }) => duty.isDisposed || duty.own(startAlerts()))
    return () => duty.dispose()
  }, [])
}
