import { requestLogin } from '#features/account/requestLogin.ts'
import { t } from '#app/i18n/i18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import type { AgentErrorAction, LastingError } from './agentErrors.ts'

export interface ErrorRemedy {
  label: string
  onClick: () => void
}

/**
 * The button for what the user can do about a failure. Undefined when nothing helps, or only something that this place
 * can't do. `own` has what depends on where the failure is shown.
 */
export function errorRemedy(
  { action, code = '' }: Pick<LastingError, 'action' | 'code'>,
  own: Partial<Record<AgentErrorAction, (() => void) | undefined>>,
): ErrorRemedy | undefined {
  const remedies: typeof own = {
    reload: () => location.reload(),
    login: () => requestLogin('account', { thenBack: true }),
    copyCode: () => void copyCode(code),
    ...own,
  }
  const onClick = action && remedies[action]
  return onClick && { label: t(`agentCards.error.action.${action}`), onClick }
}

async function copyCode(code: string): Promise<void> {
  try {
    await navigator.clipboard.writeText(code)
    notify.success(t('chartAgent.common.copied'))
  } catch {
    notify.error(t('chartAgent.common.copyFailedHint'))
  }
}
