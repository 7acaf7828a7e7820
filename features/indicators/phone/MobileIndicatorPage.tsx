/*
 * Lays out the phone's indicator page: a header with two buttons, the list of indicators, and at
 * most one sheet over it. The buttons set which sheet is open, and each sheet gets a callback that
 * clears this again. The script editor's host is mounted beside the sheets, so it does not depend
 * on the scripts sheet staying open.
 */
import { Code, Layers } from 'lucide-react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { PanelHeader } from '#app/kit/status/PanelHeader.tsx'
import { useStateOf } from '#app/kit/useStateOf.ts'
import { IndicatorTab } from '#features/indicators/picker/phone/IndicatorListSheet.tsx'
import { ScriptEditorHost } from '#features/indicators/picker/scripts/ScriptEditorHost.tsx'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { MobileIndicatorScripts } from './MobileIndicatorScripts.tsx'
import { MobileIndicatorTemplates } from './MobileIndicatorTemplates.tsx'
import './MobileIndicatorPage.css'

/** The phone's list of indicators, with the scripts and the templates in sheets of their own. */
export function MobileIndicatorPage() {
  const { t } = useI18n()
  // A sheet closes when the account changes: what it shows belongs to the user who has left.
  const userId = useAuthStore((state) => state.user?.id)
  // One value stands for both sheets, so they cannot be open together, and `null` means that
  // neither is.
  const [sheet, setSheet] = useStateOf<'scripts' | 'templates' | null>(userId, null)
  // Clearing the value unmounts the sheet, so its search text, chosen tab or half-typed name is
  // gone when it is opened again.
  const close = () => setSheet(null)
  return (
    <div className="indicator-page">
      <PanelHeader
        title={t('toolbar.topbar.indicatorPanel')}
        actions={
          <>
            <Button
              variant="ghost"
              icon={<Icon icon={Code} />}
              aria-haspopup="dialog"
              onClick={() => setSheet('scripts')}
            >
              {t('configUi.indicator.scripts')}
            </Button>
            <Button
              variant="ghost"
              icon={<Icon icon={Layers} />}
              aria-haspopup="dialog"
              onClick={() => setSheet('templates')}
            >
              {t('shellUi.mobileIndicator.templatesTitle')}
            </Button>
          </>
        }
      />
      <div className="indicator-page__list">
        <IndicatorTab />
      </div>
      {sheet === 'scripts' && <MobileIndicatorScripts onClose={close} />}
      {sheet === 'templates' && <MobileIndicatorTemplates onClose={close} />}
      <ScriptEditorHost />
    </div>
  )
}
