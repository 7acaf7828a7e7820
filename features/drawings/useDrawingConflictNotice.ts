import { useEffect } from 'react'
import { t } from '#app/i18n/i18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { openSettings } from '#features/settings/openSettings.ts'
import { useDrawingsStore } from '#state/drawings/DrawingsStore.ts'

/** Of such an instrument nothing reaches the account any more, so the notice stays until its user has closed it. */
export function useDrawingConflictNotice(): void {
  const symbols = useDrawingsStore((state) => state.drawingSyncConflicts.join(', '))
  useEffect(() => {
    if (!symbols) return undefined
    const id = notify.warning(t('stateUi.drawing.conflict', { symbol: symbols }), {
      duration: 0,
      action: {
        label: t('stateUi.drawing.chooseVersion'),
        onClick: () => openSettings('appearance', 'drawing-conflicts'),
      },
    })
    return () => notify.dismiss(id)
  }, [symbols])
}
