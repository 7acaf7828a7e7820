import { useEffect } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { t } from '#app/i18n/i18n.ts'
import { listSomeTexts } from '#app/i18n/joinTexts.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { openSettings } from '#features/settings/openSettings.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { useDrawingsStore } from '#state/drawings/DrawingsStore.ts'

/** The instruments in conflict whose notice the user has closed. */
let seen: readonly string[] = []
onStartFresh(() => (seen = []))

/**
 * Of an instrument in conflict nothing reaches the account any more, so the notice stays until its user has closed it.
 * It comes back for a further instrument, but not while the user settles one after the other.
 */
export function useDrawingConflictNotice(): void {
  const conflicts = useDrawingsStore(useShallow((state) => state.drawingSyncConflicts))
  useEffect(() => {
    seen = seen.filter((symbol) => conflicts.includes(symbol))
    if (seen.length === conflicts.length) return undefined
    let isOwnEnd = false
    const id = notify.warning(t('stateUi.drawing.conflict', { symbol: listSomeTexts(conflicts) }), {
      duration: 0,
      action: {
        label: t('stateUi.drawing.chooseVersion'),
        onClick: () => openSettings('appearance', 'drawing-conflicts'),
      },
      onClose: () => {
        if (!isOwnEnd) seen = conflicts
      },
    })
    return () => {
      isOwnEnd = true
      notify.dismiss(id)
    }
  }, [conflicts])
}
