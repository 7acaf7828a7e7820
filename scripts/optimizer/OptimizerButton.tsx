/*
 * A press mounts the optimiser's dialog inside LateDialog. The button's own isOpen state decides
 * both whether the dialog is mounted and whether it is shown.
 */
import { SlidersHorizontal } from 'lucide-react'
import { useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { LateDialog } from '#app/kit/dialog/LateDialog.tsx'
import { lazyWithRetry } from '#app/kit/loading/lazyWithRetry.tsx'

const OptimizerDialog = lazyWithRetry(() => import('./OptimizerDialog.tsx'), 'OptimizerDialog', {
  displayKey: 'scriptStudio.codeModal.tabOptimizer',
})

/** The button of the report's bar. The optimiser's code loads at the first press. */
export function OptimizerButton() {
  const { t } = useI18n()
  // Undefined means nothing is mounted, as before the first press and after LateDialog's onClose.
  // False means closed but still mounted, so OptimizerDialog stays in the tree and sees the change
  // of open.
  const [isOpen, setIsOpen] = useState<boolean>()
  return (
    <>
      <Button
        size="sm"
        variant="ghost"
        icon={<Icon icon={SlidersHorizontal} size="sm" />}
        aria-haspopup="dialog"
        data-testid="optimizer-btn"
        onClick={() => setIsOpen(true)}
      >
        {t('scriptStudio.codeModal.tabOptimizer')}
      </Button>
      {isOpen !== undefined && (
        <LateDialog screen={OptimizerDialog} onClose={() => setIsOpen(undefined)}>
          <OptimizerDialog open={isOpen} onOpenChange={setIsOpen} />
        </LateDialog>
      )}
    </>
  )
}
