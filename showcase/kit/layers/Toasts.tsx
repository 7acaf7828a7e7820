/*
 * Offers one button for each kind of toast, some through notify and some through queuedToast. The
 * toasts themselves are drawn by the host on the page, not here.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { notify, queuedToast } from '#app/kit/toast/notify.ts'
import { Row, Section } from '#showcase/kit/layout.tsx'
import { useWords } from '#showcase/kit/useWords.ts'

export function Toasts() {
  const words = useWords()
  const { t } = useI18n()
  // The retry action is this same function, so each retry shows the failure again. It may name
  // itself because the click comes long after the assignment.
  const fail = (): void =>
    void queuedToast.error(words.saveFailed, {
      description: words.offline,
      action: { label: t('common.retry'), onClick: fail },
    })
  // The keys become the button labels, and the buttons follow the order of the entries.
  const toasts = {
    Working: () => notify.loading(t('common.loading')),
    Info: () => notify.info(words.nameHint),
    Warning: () => queuedToast.warning(words.behind),
    Success: () =>
      notify.success(words.alertCreated, {
        description: 'ETH/USDT ≥ 3800.00',
        action: { label: words.undo, onClick: () => notify.info(words.undo) },
      }),
    Failure: fail,
  }
  return (
    <Section title="Toasts">
      <Row>
        {Object.entries(toasts).map(([label, show]) => (
          <Button key={label} onClick={show}>
            {label}
          </Button>
        ))}
      </Row>
    </Section>
  )
}
