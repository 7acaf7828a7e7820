import { useEffect, useEffectEvent, useState } from 'react'
import { t } from '#app/i18n/i18n.ts'
import { confirmDialog } from '#app/kit/dialog/confirm/confirmDialog.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { reviewCanvasApi } from '#features/review/canvas/reviewCanvasApi.ts'
import type { ReviewCanvas } from '#packages/core/canvas/ReviewCanvas.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll } from '#packages/core/lifetime/Owner.ts'
import { captureAccountScope, isAccountScopeCurrent } from '#services/auth/accountScope.ts'
import { UNDO_TOAST_MS } from '#state/review/model/model.ts'
import { aiCanvasErrorKey, isRetryableReviewError, parseReviewApiError } from '#state/review/model/reviewErrors.ts'

interface RemovalOptions {
  /** The canvas is no longer to be seen. */
  onHidden: (canvasId: string) => void
  /** The service has deleted a canvas, or may have. */
  onRemoved: () => void
}

/**
 * Deletes canvases with a moment to take it back. Until that has passed the canvas is only hidden; it is deleted when the
 * toast closes, or when the page or this screen is left before.
 */
export function useCanvasRemoval({ onHidden, onRemoved }: RemovalOptions) {
  const [hidden, setHidden] = useState<ReadonlySet<string>>(new Set())
  /** How to carry out each deletion that can still be taken back. */
  const [pending] = useState(() => new Map<string, (isLeaving: boolean) => void>())
  const show = (id: string) => setHidden((ids) => new Set([...ids].filter((other) => other !== id)))
  const tellRemoved = useEffectEvent(onRemoved)

  useEffect(() => {
    const commitAll = (isLeaving: boolean) => [...pending.values()].forEach((commit) => commit(isLeaving))
    return releaseAll(
      listen(window, 'pagehide', () => commitAll(true)),
      listen(document, 'visibilitychange', () => document.hidden && commitAll(true)),
      () => commitAll(false),
    )
  }, [pending])

  async function remove({ id, name }: ReviewCanvas, isLastOfPreset: boolean): Promise<void> {
    const isConfirmed = await confirmDialog({
      title: t('aiCanvasHome.remove.confirmTitle'),
      message: t('aiCanvasHome.remove.confirm', { name }),
      confirmText: t('aiCanvasHome.remove.confirmOk'),
      cancelText: t('aiCanvasHome.remove.confirmCancel'),
      variant: 'danger',
      initialFocus: 'cancel',
    })
    if (!isConfirmed || pending.has(id)) return
    const account = captureAccountScope()
    setHidden((ids) => new Set(ids).add(id))
    onHidden(id)

    const commit = (isLeaving: boolean) => {
      if (!pending.delete(id)) return
      notify.dismiss(toast)
      // Another account can't delete it, and the canvas is still there when its owner comes back.
      if (account && isAccountScopeCurrent(account)) void send(isLeaving)
    }
    const send = async (isLeaving: boolean, isRepeat = false): Promise<void> => {
      try {
        await reviewCanvasApi.remove(id, isLeaving)
        tellRemoved()
      } catch (failure) {
        const error = parseReviewApiError(failure)
        const { code } = error
        if (code === 'REVIEW_WORKFLOW_NOT_FOUND') return isRepeat ? tellRemoved() : undefined
        // Only the answer may have been lost. Then the canvas is no longer found.
        if (isRetryableReviewError(error) && !isRepeat) return send(isLeaving, true)
        show(id)
        tellRemoved()
        if (code === 'REVIEW_WORKFLOW_RUN_IN_PROGRESS') notify.warning(t('aiCanvasHome.remove.running', { name }))
        else {
          notify.warning(t('aiCanvasHome.remove.failed', { name }), { description: t(aiCanvasErrorKey(code)) })
        }
      }
    }
    const undo = () => {
      if (!pending.delete(id)) {
        notify.info(t('aiCanvasHome.remove.alreadyGone', { name }))
        return
      }
      show(id)
      notify.info(t('aiCanvasHome.remove.undone'))
    }
    pending.set(id, commit)
    const toast = notify.info(t('aiCanvasHome.remove.removed', { name }), {
      ...(isLastOfPreset && { description: t('aiCanvasHome.remove.official') }),
      duration: UNDO_TOAST_MS,
      dedupeKey: false,
      action: { label: t('aiCanvasHome.remove.undo'), onClick: undo },
      // The action runs first, so what it has taken back is no longer pending here.
      onClose: () => commit(false),
    })
  }
  return { hidden, remove }
}
