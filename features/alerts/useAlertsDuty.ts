// What the workbench needs of alerts before any of their code has loaded.
import { useEffect } from 'react'
import { importWithTexts } from '#app/i18n/i18n.ts'
import { importUntilLoaded } from '#app/platform/importWithRecovery.ts'
import { afterFirstBars } from '#chart/host/firstBars.ts'
import { Owner, type Release } from '#packages/core/lifetime/Owner.ts'

declare module '#services/events/pageEvents.ts' {
  interface PageEvents {
    /** Shows the alerts panel. Its editor opens too when `setAlertPrefill` was called. */
    'open-alert-create': undefined
  }
}

export function useAlertsDuty(): void {
  useLateStart(loadAlerts)
}

/** A visitor has the chart's menu too, which then asks for the sign-in. */
export function useAlertMenuDuty(): void {
  useLateStart(loadMenuRow)
}

type Start = () => Release

const loadAlerts = async (): Promise<Start> =>
  (await importWithTexts(() => import('./startAlerts.ts'), 'view')).startAlerts
const loadMenuRow = async (): Promise<Start> =>
  (await importUntilLoaded(() => import('./chartMenuRow.ts'))).offerAlertAtPrice

/** Pass a function that never changes. */
function useLateStart(load: () => Promise<Start>): void {
  useEffect(() => {
    const duty = new Owner()
    void afterFirstBars()
      .then(load)
      .then((start) => duty.isDisposed || duty.own(start()))
    return () => duty.dispose()
  }, [load])
}
