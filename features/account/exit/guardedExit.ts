// Signing out and closing the window, without losing work and without hanging on a slow storage.
import { t } from '#app/i18n/i18n.ts'
import { confirmDialog } from '#app/kit/dialog/confirm/confirmDialog.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { raceWithTimeout } from '#packages/core/lifetime/raceWithTimeout.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { logout } from '#services/auth/actions/accountActions.ts'
import { failedResult } from '#services/auth/actions/runSignIn.ts'
import {
  leaveUnasked,
  unsavedContentRegistry,
  type UnsavedContentSteps,
} from '#services/updates/unsavedContentRegistry.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { cloudSync } from '#state/sync/CloudSync.ts'
import { openExitGuard, type ExitChoice, type ExitIntent } from './exitGuard.ts'

export const GUARDED_EXIT_STEP_TIMEOUT_MS = 2000
/** A hidden page gets no frames. */
const HIDDEN_PAGE_WAIT_MS = 1000

const log = createLogger('GuardedExit')

/** Resolves with false when the user has kept the window open. */
export async function guardedClose(close: () => unknown): Promise<boolean> {
  const choice = await settleUnsavedWork('window-close')
  if (choice === 'cancel') return false
  if (choice === 'save') {
    eventBus.emit('kestrune:drawing-flush-request', {})
    await flushBeforeExit({ full: true })
  }
  await close()
  return true
}

/** For the desktop window, whose browser can't ask by itself. */
export async function guardedReload(): Promise<void> {
  if ((await settleUnsavedWork('reload')) !== 'cancel') leaveUnasked(() => location.reload())
}

/** Resolves with true once the sign-out has begun. */
export async function confirmLogout(): Promise<boolean> {
  const isConfirmed = await confirmDialog({
    title: t('platformUi.hooks.guardedExit.logoutConfirmTitle'),
    message: t('platformUi.hooks.guardedExit.logoutConfirmMessage'),
    detail: t('platformUi.hooks.guardedExit.logoutConfirmDetail'),
    confirmText: t('platformUi.hooks.guardedExit.logoutConfirmOk'),
    cancelText: t('platformUi.hooks.guardedExit.logoutConfirmCancel'),
    variant: 'logout',
  })
  if (!isConfirmed) return false
  // Taking the workspace apart keeps the page's thread busy. The dialog leaves the screen before that.
  await raceWithTimeout(untilPainted(), HIDDEN_PAGE_WAIT_MS)
  if ((await settleUnsavedWork('logout')) === 'cancel') return false
  await flushBeforeExit()
  logout().catch(tellFailedSignOut)
  return true
}

/**
 * Stores what is waiting to be stored, here and in the cloud; `full` pushes every value and not only the changed ones.
 * It never rejects, and a step that takes too long is left to finish by itself.
 */
export async function flushBeforeExit({ full = false } = {}): Promise<void> {
  const bound = `（>${GUARDED_EXIT_STEP_TIMEOUT_MS}ms）`
  try {
    if (!(await endsInTime(persistenceManager.flushPendingWrites())))
      log.warn(`退出前本地刷盘超时${bound}，继续执行云同步`)
    const push = full ? cloudSync.pushAllToCloud() : cloudSync.pushToCloud()
    if (!(await endsInTime(push))) log.warn(`退出同步超时${bound}，继续执行后续流程`)
  } catch (error) {
    log.warn('退出前推送云同步失败，将回退 keepalive：', messageOf(error))
  }
  cloudSync.flushSync({ isLeaving: true })
}

async function untilPainted(): Promise<void> {
  await new Promise(requestAnimationFrame)
  // The frame's callbacks run before it is painted, and the next task after.
  await new Promise((resolve) => setTimeout(resolve))
}

function endsInTime(step: Promise<unknown>): Promise<boolean | undefined> {
  return raceWithTimeout(
    step.then(() => true),
    GUARDED_EXIT_STEP_TIMEOUT_MS,
  )
}

/** Asks about unsaved work, if there is any, and does what the user chooses. Work that fails to save cancels the exit. */
async function settleUnsavedWork(intent: ExitIntent): Promise<ExitChoice> {
  const isAtRisk = ({ outlastsPage }: UnsavedContentSteps) => intent !== 'reload' || !outlastsPage
  const listAtRisk = () => unsavedContentRegistry.list().filter(isAtRisk)
  const unsaved = new Set(listAtRisk().map(({ description }) => description))
  const choice = unsaved.size > 0 ? await openExitGuard(intent, [...unsaved]) : 'save'
  if (choice === 'cancel') return choice
  try {
    for (const content of listAtRisk()) {
      await content[choice]?.()
      unsavedContentRegistry.unregister(content.reason)
    }
    return choice
  } catch (error) {
    notify.error(t('accountUi.common.exitGuard.saveFailed'), { description: messageOf(error) })
    return 'cancel'
  }
}

function tellFailedSignOut(failure: unknown): void {
  const { error = '', errorCode } = failedResult(failure)
  if (errorCode !== 'AUTH_OPERATION_STALE') notify.error(error)
}
