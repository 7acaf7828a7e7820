// What the agent's actions on scripts do, in one line each.
import { displayTimeZone } from '#app/i18n/time/secondaryClock.ts'
import { formatDateTimeInZone } from '#app/i18n/time/zoneTexts.ts'
import { t } from '#app/i18n/i18n.ts'
import type { ActionTurn } from '#packages/core/agent/actions/planTurn.ts'
import type { PineRun, ScriptManage, ScriptManageItem, ScriptRun } from '#packages/core/agent/actions/scriptActions.ts'

/**
 * As a `Record` over the op type, this table stops compiling when `ScriptManage` gains an op that
 * has no text here.
 */
const MANAGE_KEYS: Record<ScriptManage['op'], string> = {
  rename: 'summaryRename',
  delete: 'summaryDelete',
  restore_version: 'summaryRestore',
}

/**
 * Names only the first script and hands `count` to the text for the rest: three items leave two in
 * `others`, so `count` is 3. Without an op or a first item the summary is empty.
 */
export function scriptManageSummary({ action }: ActionTurn): string {
  const { op, items: [first, ...others] = [] } = action?.scriptManage ?? {}
  if (!op || !first) return ''
  const { title, newTitle = '' } = first
  const values = { title, newTitle, count: others.length + 1, version: versionText(first) }
  return t(`chartAgent.memberManage.script.${MANAGE_KEYS[op]}`, values)
}

export function communityInstallSummary({ action }: ActionTurn): string {
  const { title = '', kind } = action?.communityInstall ?? {}
  const kindText = t(`chartAgent.memberManage.community.${kind === 'strategy' ? 'kindStrategy' : 'kindIndicator'}`)
  return t('chartAgent.memberManage.community.summary', { title, kind: kindText })
}

export function scriptSaveSummary({ action }: ActionTurn): string {
  const { mode, title = '', changedLines = 0 } = action?.scriptSave ?? {}
  // A missing mode also reads as creating a script; only 'overwrite' mentions the number of
  // changed lines, which falls back to 0.
  if (mode !== 'overwrite') return t('chartAgent.memberActions.script.create', { title })
  return t('chartAgent.memberActions.script.overwrite', { title, lines: changedLines })
}

export function pineRunSummary({ action }: ActionTurn): string {
  return runSummary(action?.pineRun)
}

export function scriptRunSummary({ action }: ActionTurn): string {
  return runSummary(action?.scriptRun)
}

/** A draft may declare no title. */
function runSummary({ mode, title, target }: Partial<PineRun | ScriptRun> = {}): string {
  // Any mode other than 'backtest', a missing one included, is worded as a plain run. An absent
  // action reaches this point as the empty default object and gets the untitled wording.
  const isBacktest = mode === 'backtest'
  const what = title
    ? t(`chartAgent.memberActions.script.${isBacktest ? 'backtest' : 'run'}`, { title })
    : t(`chartAgent.pineRun.${isBacktest ? 'titleBacktest' : 'titleRun'}`)
  return target === 'editor' ? `${what} · ${t('chartAgent.memberActions.script.editor')}` : what
}

/**
 * Picks the version's time, then its number, then a text for an unknown version. Rename and delete
 * items pass through here too, since the summary fills in its values before it picks a text.
 */
function versionText({ versionNumber: number, versionCreatedAt }: ScriptManageItem): string {
  // A time says more to the user than a number that only the service counts.
  if (versionCreatedAt) return formatDateTimeInZone(Date.parse(versionCreatedAt), displayTimeZone())
  // Compared with undefined so that a version numbered 0 would still be named.
  if (number !== undefined) return t('chartAgent.memberManage.script.versionNumber', { number })
  return t('chartAgent.memberManage.script.versionUnknown')
}
