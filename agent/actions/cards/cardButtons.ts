import type { ActionCommand, ActionView, ReceiptSync } from '#agent/actions/kinds/ActionKindSpec.ts'
import { t } from '#app/i18n/i18n.ts'
import type { CardButton, CardError } from './CardButton.ts'

type Recovering = Pick<ActionView, 'recoveryRequired' | 'receiptPending' | 'discardable'>

/** What a card shows of its action. What a running command has noted down looks like an interrupted one. */
export function shownView<View extends ActionView>(view: View, isBusy: boolean): View {
  return isBusy ? { ...view, recoveryRequired: false, receiptPending: false, error: undefined } : view
}

/** Finishes what was interrupted, or drops a record that nobody can read any more. */
export function recoveryButton(
  { recoveryRequired, receiptPending, discardable }: Recovering,
  sync: ReceiptSync | undefined,
  blocked: boolean,
  onResume: () => void,
  onDiscard: () => void,
): CardButton | undefined {
  if (discardable) return { label: t('agentCards.button.discard'), onClick: onDiscard, disabled: blocked }
  if (recoveryRequired) return { label: t('agentCards.button.resume'), onClick: onResume, disabled: blocked }
  // While the page sends it by itself, there is nothing to press.
  if (!receiptPending || sync === 'syncing') return undefined
  return { label: t('agentCards.button.sendAgain'), onClick: onResume, disabled: blocked }
}

export function cancelButton(blocked: boolean, onCancel: () => void): CardButton {
  return { label: t('agentCards.button.cancel'), onClick: onCancel, disabled: blocked }
}

export function stopButton(onClick: () => void): CardButton {
  return { label: t('chartAgent.pine.stop'), onClick }
}

/** Takes an applied action back, or what this device has left behind when another one was first. */
export function undoButton(
  { canCleanup, canUndo }: Pick<ActionView, 'canCleanup' | 'canUndo'>,
  blocked: boolean,
  onUndo: () => void,
  title: string,
): CardButton | undefined {
  if (canCleanup) return { label: t('agentCards.button.cleanUp'), onClick: onUndo, disabled: blocked, title }
  return canUndo ? plainUndoButton(blocked, onUndo, title) : undefined
}

export function plainUndoButton(blocked: boolean, onClick: () => void, title: string): CardButton {
  return { label: t('agentCards.button.undo'), onClick, disabled: blocked, title }
}

/** What the last command said comes before what the action says of itself. */
export function cardError(
  error: CardError | undefined,
  { error: text }: Pick<ActionView, 'error'>,
): CardError | undefined {
  return error ?? (text ? { text } : undefined)
}

interface ManageButtons {
  /** The card waits for the user's word. */
  confirming: boolean
  primary: CardButton | undefined
  secondary: CardButton | undefined
  receiptAction: CardButton | undefined
}

/** The buttons that the cards of most kinds have. */
export function manageCardButtons(
  view: ActionView,
  blocked: boolean,
  applyLabel: string,
  undoTitle: string,
  onCommand: (command: ActionCommand) => void,
  sync: ReceiptSync | undefined,
): ManageButtons {
  const send = (command: ActionCommand) => () => onCommand(command)
  const confirming = view.needsConfirmation && !view.recoveryRequired && !view.receiptPending
  const apply = { label: applyLabel, onClick: send('confirm'), disabled: blocked }
  return {
    confirming,
    primary: recoveryButton(view, sync, blocked, send('resume'), send('discard')) ?? (confirming ? apply : undefined),
    secondary: confirming ? cancelButton(blocked, send('cancel')) : undefined,
    receiptAction: undoButton(view, blocked, send('undo'), undoTitle),
  }
}
