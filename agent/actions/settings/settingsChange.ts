/*
 * Applies a batch of settings through the journaled kit and can take it back. `run` plans the ops
 * into undo records, hands these to the journal with `begin`, and only then writes. `undo` and
 * `judge` work from the records alone, comparing them with the settings now in place.
 */
import { createJournaledActionKit } from '#agent/actions/journal/createJournaledActionKit.ts'
import { t } from '#app/i18n/i18n.ts'
import type { SettingsChange } from '#packages/core/agent/actions/memberActions.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import { planSettingOp, readSetting, writeSetting, type SettingUndo } from './clientSettings.ts'

/** Changes how the page looks. */
export const settingsChangeKit = createJournaledActionKit<SettingsChange, SettingUndo[], object>({
  prefix: 'settings-change',
  type: 'settings_change',
  payload: ({ settingsChange }) => settingsChange,
  undoable: () => true,
  async run({ payload: { ops }, begin }) {
    // All ops are planned before the first write, so each `from` is a value from before the batch.
    const plans = ops.map(planSettingOp)
    const local = plans.flatMap(({ undo }) => undo ?? [])
    // Has to precede the writes: if the run breaks off, `judge` needs these records to tell what
    // was done.
    await begin({}, local)
    for (const undo of local) writeSetting(undo, 'to')
    return { results: plans.map(({ result }) => result), ...(local.length > 0 && { local }) }
  },
  async undo({ local }) {
    // What the user has chosen since stays.
    const changed = local.filter((undo) => !isSet(undo, 'to') && !isSet(undo, 'from'))
    // Fails as a whole when no record can be taken back. Otherwise the indices of the changed ones
    // are returned as refused: with records 0 and 1 and only 1 changed, 0 is written back and
    // `refused` is [1].
    if (changed.length === local.length) throw new Error(t('chartAgent.chartOps.logic.undoChanged'))
    for (const undo of local) if (!changed.includes(undo)) writeSetting(undo, 'from')
    return { refused: changed.map(({ index }) => index) }
  },
  async judge({ payload: { ops }, before = [] }) {
    // Records whose wanted value is in place count as applied. Those that were begun but don't
    // show it are reported as failed.
    const local = before.filter((undo) => isSet(undo, 'to'))
    const results = ops.map((_, index) => {
      const isDone = local.some((undo) => undo.index === index)
      const hasBegun = before.some((undo) => undo.index === index)
      if (isDone) return { index, status: 'applied' as const }
      return hasBegun
        ? { index, status: 'failed' as const, errorCode: 'sync_failed' }
        : { index, status: 'skipped' as const, errorCode: 'setting_unchanged' }
    })
    return { results, ...(local.length > 0 && { local }) }
  },
})

function isSet(undo: SettingUndo, which: 'from' | 'to'): boolean {
  return isSameJson(readSetting(undo), undo[which])
}
