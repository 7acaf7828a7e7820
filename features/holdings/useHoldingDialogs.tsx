/*
 * Keeps at most one dialog of a holdings screen open and carries out the actions of a holding's
 * row. An action either writes a change straight to the review store or opens a dialog, which is
 * remembered by its kind and the holding's id. The holding is read from the store again on each
 * render, so an open dialog follows its changes and goes away with its deletion. A screen has to
 * render the returned `dialogs`, or `open` and `act` show nothing.
 */
import { useCallback, useState, type ReactNode } from 'react'
import { formatInstrumentPrice } from '#app/i18n/numbers/formatInstrumentPrice.ts'
import { t } from '#app/i18n/i18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { instrumentDisplayName } from '#market-data/instruments/instrumentNames.ts'
import { shownQuoteOf } from '#market-data/quotes/useShownQuote.ts'
import { holdingStatusOf } from '#packages/core/review/ledger/appendClearingSell.ts'
import type { Holding } from '#packages/core/review/ledger/Holding.ts'
import { presentReviewDay, type DayAddress } from '#state/review/fieldsOnDay.ts'
import { UNDO_TOAST_MS } from '#state/review/model/model.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import { AddHoldingDialog } from './adding/AddHoldingDialog.tsx'
import { CapitalDialog } from './capital/CapitalDialog.tsx'
import { holdingInstrument } from './holdingInstrument.ts'
import type { FormRequest } from './trades/TradeHistory.tsx'
import { HoldingNoteDialog } from './view/HoldingReviewNote.tsx'
import { TradeHistoryDialog } from './trades/TradeHistoryDialog.tsx'

export type HoldingAction = 'buy' | 'sell' | 'dividend' | 'trades' | 'note' | 'toggleHidden' | 'delete' | 'restore'
export type HoldingActionHandler = (id: string, action: HoldingAction) => void

/**
 * Whether `id` is present tells the dialogs of one holding from those of the whole screen. The
 * `'id' in dialog` checks rely on it.
 */
type OpenDialog =
  | { kind: 'add' | 'capital' }
  | { kind: 'note'; id: string }
  | { kind: 'trades'; id: string; request?: FormRequest | undefined }

/**
 * 'trades' has no entry, so its lookup gives undefined and the history opens with no form asked
 * for.
 */
const REQUESTS: Partial<Record<HoldingAction, FormRequest>> = {
  buy: { kind: 'trade', side: 'buy' },
  sell: { kind: 'trade', side: 'sell' },
  dividend: { kind: 'dividend', side: 'buy' },
}

interface HoldingDialogsOptions {
  /** The day of the review that the screen belongs to. Today unless given. */
  day?: DayAddress | undefined
  /** A question is on its way to the agent's panel, which the screen may cover. */
  onAsked?: (() => void) | undefined
  /** Gets the symbol of a holding that was added. */
  onAdded?: (symbol: string) => void
}

/** What a screen of holdings can open and do. It shows `dialogs` anywhere. */
export function useHoldingDialogs({ day = presentReviewDay(), onAsked, onAdded }: HoldingDialogsOptions = {}): {
  open: (dialog: OpenDialog) => void
  act: HoldingActionHandler
  dialogs: ReactNode
} {
  const [dialog, setDialog] = useState<OpenDialog | null>(null)
  // A deleted holding can still be in the list with `deletedAt` set, so finding the id isn't
  // enough.
  const holding = useReviewWorkspaceStore(({ holdings }) =>
    dialog && 'id' in dialog ? holdings.find(({ id, deletedAt }) => id === dialog.id && !deletedAt) : undefined,
  )
  // Also runs during rendering, just below. React then renders again with the dialog cleared, the
  // condition no longer holds, and so it doesn't loop.
  const close = () => setDialog(null)
  // A dialog whose holding was deleted must not come back with it.
  if (dialog && 'id' in dialog && !holding) close()
  // Keeps its identity across renders, which memoized rows that receive it depend on.
  const act = useCallback<HoldingActionHandler>((id, action) => {
    // 'sell' has no change and isn't 'note', so it reaches the last branch and opens the history
    // with the sell form.
    const change = CHANGES[action]
    if (change) change(id)
    else if (action === 'note') setDialog({ kind: 'note', id })
    else setDialog({ kind: 'trades', id, request: REQUESTS[action] })
  }, [])
  return {
    open: setDialog,
    act,
    dialogs: (
      <>
        {dialog?.kind === 'add' && <AddHoldingDialog market={day.market} onClose={close} onSaved={onAdded} />}
        {dialog?.kind === 'capital' && <CapitalDialog onClose={close} />}
        {dialog?.kind === 'trades' && holding && (
          <TradeHistoryDialog
            holding={holding}
            initialRequest={dialog.request}
            currentQuote={priceTextOf(holding)}
            onAsked={() => {
              // The history closes before the screen hears of the question, so it can't stay above
              // the agent's panel.
              close()
              onAsked?.()
            }}
            onClose={close}
          />
        )}
        {dialog?.kind === 'note' && holding && <HoldingNoteDialog holding={holding} day={day} onClose={close} />}
      </>
    ),
  }
}

/** The actions that need no dialog. */
const CHANGES: Partial<Record<HoldingAction, (id: string) => void>> = {
  restore: (id) => useReviewWorkspaceStore.getState().updateHolding(id, { deletedAt: null }),

  toggleHidden(id) {
    const review = useReviewWorkspaceStore.getState()
    const holding = review.holdings.find((own) => own.id === id)
    if (!holding) return
    // 'hidden' has overwritten the earlier status, so showing the holding again works it out from
    // the quantity.
    const status = holding.status === 'hidden' ? holdingStatusOf(undefined, holding.quantity) : 'hidden'
    review.updateHolding(id, { status })
  },

  delete(id) {
    const review = useReviewWorkspaceStore.getState()
    const holding = review.holdings.find((own) => own.id === id)
    if (!holding) return
    review.deleteHolding(id)
    // The name comes from the holding as it was found before the deletion, and the undo needs only
    // the id.
    notify.info(t('holdingDay.pane.deleted', { name: instrumentDisplayName(holdingInstrument(holding)) }), {
      duration: UNDO_TOAST_MS,
      action: { label: t('reviewFlow.tradeHistory.undoRemove'), onClick: () => CHANGES.restore!(id) },
    })
  },
}

function priceTextOf(holding: Holding): string | undefined {
  // A price of 0 counts as missing, like null, and gives undefined.
  const stock = holdingInstrument(holding)
  const price = shownQuoteOf(stock)?.price
  return price ? formatInstrumentPrice(price, stock.market, stock.code) : undefined
}
