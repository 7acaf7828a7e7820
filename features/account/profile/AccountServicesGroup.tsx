/*
 * Shows the push notification switch and the data export of the signed-in account. Each row keeps
 * its own request state, so a failure in one does not touch the other. An export goes from the
 * button through downloadExport to a saved file, and only its outcome comes back to the row.
 * Because it can outlast both the row and the session, the code compares user ids after each wait
 * and turns to a notice once the row is gone.
 */
import { useEffect, useRef, useState } from 'react'
import { t } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { classNames } from '#app/kit/classNames.ts'
import { Switch } from '#app/kit/form/choice/Switch.tsx'
import { useAction, useAnswer } from '#app/kit/loading/useAnswer.ts'
import { SettingItem } from '#app/kit/settings/SettingItem.tsx'
import { SettingsSection } from '#app/kit/settings/SettingsSection.tsx'
import { ErrorLine } from '#app/kit/status/ErrorLine.tsx'
import { notify } from '#app/kit/toast/notify.ts'
import { saveFile } from '#app/platform/saveFile.ts'
import { flushBeforeExit } from '#features/account/exit/guardedExit.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import type { DataExport } from '#packages/core/wire/accounts.ts'
import { authApi } from '#services/auth/api/authApi.ts'
import { currentUserId } from '#services/auth/credentials.ts'

const EXPORT_FILE_NAME = 'kestrune-data-export.json'

export function AccountServicesGroup() {
  const { t } = useI18n()
  return (
    <SettingsSection title={t('configUi.account.notificationPrefs')}>
      <PushRow />
      <ExportRow />
    </SettingsSection>
  )
}

/**
 * The switch shows the stored preference, not the click: it moves when the reply to a save
 * replaces the value, so a failed save leaves it as it was. Until a first value has been read it
 * stays disabled.
 */
function PushRow() {
  const { t } = useI18n()
  const preference = useAnswer(authApi.getNotificationPreference)
  const saving = useAction()
  // A failed save is the more recent event, so its reason goes before that of a failed read.
  const reason = saving.error ?? preference.error
  const note = preference.value ? 'configUi.account.platformPushDesc' : 'configUi.account.readingNotifPrefs'
  const save = (pushEnabled: boolean) =>
    saving.run(async () => preference.replace(await authApi.updateNotificationPreference({ pushEnabled })))
  return (
    <SettingItem
      label={t('configUi.account.platformPush')}
      description={reason === undefined ? t(note) : t('configUi.account.syncFailedWithReason', { reason })}
    >
      {preference.error !== undefined && !preference.value && (
        <Button onClick={preference.reload}>{t('common.retry')}</Button>
      )}
      <Switch
        aria-label={t('configUi.account.allowPlatformPush')}
        checked={preference.value?.pushEnabled ?? false}
        disabled={!preference.value || saving.isRunning}
        onChange={(event) => save(event.target.checked)}
      />
    </SettingItem>
  )
}

function ExportRow() {
  const { t } = useI18n()
  const { run, isRunning, error } = useAction()
  const [outcome, setOutcome] = useState<DataExport>()
  // A ref and not state, because the running export must read the present value after the row has
  // unmounted.
  const isShown = useRef(true)
  useEffect(() => {
    // Set again here because React's strict mode runs the cleanup once and then the effect again,
    // which would otherwise leave it false.
    isShown.current = true
    return () => void (isShown.current = false)
  }, [])
  const start = () => {
    const userId = currentUserId()
    // The row can tell nothing any more once the settings are closed.
    const isToNotify = () => !isShown.current && userId === currentUserId()
    run(async () => {
      // Takes the previous result away, so that an old success does not stand beside a new error.
      setOutcome(undefined)
      try {
        const record = await downloadExport()
        setOutcome(record)
        if (record?.partial && isToNotify()) notify.warning(partialExportText(record))
      } catch (failure) {
        if (isToNotify()) notify.error(t('configUi.account.exportFailed', { reason: messageOf(failure) }))
        // Thrown on so that useAction still sees the failure and can supply the error for the row.
        throw failure
      }
    })
  }
  return (
    <>
      <SettingItem label={t('configUi.account.accountExport')} description={t('configUi.account.accountExportDesc')}>
        <Button disabled={isRunning} onClick={start}>
          {t(isRunning ? 'configUi.account.exporting' : 'configUi.account.exportAction')}
        </Button>
      </SettingItem>
      {error !== undefined && <ErrorLine>{t('configUi.account.exportFailed', { reason: error })}</ErrorLine>}
      {outcome && (
        <p role="status" className={classNames('ks-setting-note', outcome.partial && 'account-export-warning')}>
          {outcome.partial ? partialExportText(outcome) : t('configUi.account.exportDone')}
        </p>
      )}
    </>
  )
}

/**
 * A failure of "alerts" for "timeout" reads "alerts (timeout)", and an empty list gives the text
 * for no details. It uses the t of the module, being no component that could call the hook.
 */
function partialExportText({ failures }: DataExport): string {
  const texts = failures.map(({ section, reason }) => `${section} (${reason})`).join(t('configUi.common.listSeparator'))
  return t('configUi.account.exportPartial', { failures: texts || t('configUi.account.exportNoDetail') })
}

/** Saves nothing when the account changes on the way, since the file would go to the next user. */
async function downloadExport(): Promise<DataExport | undefined> {
  // Remembered before the first wait and compared after both, as the account can change during
  // either.
  const userId = currentUserId()
  await flushBeforeExit()
  if (userId !== currentUserId()) return undefined
  const record = await authApi.requestDataExport({ allowPartial: true })
  if (userId !== currentUserId()) return undefined
  saveFile(new Blob([JSON.stringify(record, null, 2)], { type: 'application/json;charset=utf-8' }), EXPORT_FILE_NAME)
  // Leaves the exported data out, so that the row does not hold it in its state.
  return { partial: record.partial, failures: record.failures }
}
