import { t } from '#app/i18n/i18n.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import type { AuthSession } from '#services/auth/api/authReplies.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import {
  beginAuthOperation,
  isAuthOperationCurrent,
  staleFailure,
  type AuthOperation,
} from '#services/auth/credentials.ts'
import { abandonSession, keepSession } from '#services/auth/session/clearAuthAndResetStores.ts'
import { completeLogin } from '#services/auth/session/completeLogin.ts'

export interface AuthActionResult {
  success: boolean
  /** A text for the user. */
  error?: string
  /** The service's code, or "AUTH_OPERATION_STALE" for an action that a newer one overtook, which forms pass over. */
  errorCode?: string
  errorMessage?: string
  isNewUser?: boolean
  returnTo?: string | null
  wechatPending?: boolean
  registered?: boolean
}

/** Each way of signing in: the kind of its operation, and what is logged when a later step fails. */
const SIGN_INS = {
  password: {
    kind: 'login',
    profileLogText: '登录后获取用户资料失败，回退登录响应用户信息:',
    rollbackLogText: '登录后置步骤失败，回滚已写入的会话状态',
  },
  code: {
    kind: 'code-login',
    profileLogText: '验证码登录后获取用户资料失败，回退登录响应用户信息:',
    rollbackLogText: '验证码登录后置步骤失败，回滚已写入的会话状态',
  },
  social: {
    kind: 'social-login',
    profileLogText: '第三方登录后获取用户资料失败，回退登录响应用户信息:',
    rollbackLogText: '第三方登录后置步骤失败，回滚已写入的会话状态',
  },
  registration: {
    kind: 'register',
    profileLogText: '注册后获取用户资料失败，回退注册响应用户信息:',
    rollbackLogText: '注册后置步骤失败，回滚已写入的会话状态',
  },
  handoff: {
    kind: 'sso',
    profileLogText: '微信登录回传后获取用户资料失败，回退回传响应用户信息:',
    rollbackLogText: '微信登录回传后置步骤失败，回滚已写入的会话状态',
  },
  wechat: {
    kind: 'wechat-login',
    profileLogText: '微信登录后获取用户资料失败，回退回调响应用户信息:',
    rollbackLogText: '微信登录后置步骤失败，回滚已写入的会话状态',
  },
  wechatRelay: {
    kind: 'wechat-login',
    profileLogText: '微信中转登录后获取用户资料失败，回退轮询响应用户信息:',
    rollbackLogText: '微信中转登录后置步骤失败，回滚已写入的会话状态',
  },
  claim: {
    kind: 'login',
    profileLogText: '关联已有账号后获取用户资料失败:',
    rollbackLogText: '关联已有账号后置步骤失败，回滚已写入的会话状态',
  },
  bindPhone: {
    kind: 'login',
    profileLogText: '绑定手机号后获取用户资料失败:',
    rollbackLogText: '绑定手机号后置步骤失败，回滚已写入的会话状态',
  },
}

const log = createLogger('AuthStore')

/**
 * The frame around every action that opens a session. It supersedes earlier sign-ins, keeps `isLoading`, and rolls a
 * half-opened session back. `obtain` may resolve to nothing when the service issued no session yet.
 */
export async function runSignIn(
  way: keyof typeof SIGN_INS,
  obtain: (operation: AuthOperation) => Promise<AuthSession | undefined>,
): Promise<AuthActionResult> {
  const { kind, profileLogText, rollbackLogText } = SIGN_INS[way]
  const operation = beginAuthOperation(kind)
  useAuthStore.setState({ isLoading: true })
  let isApplied = false
  try {
    const session = await obtain(operation)
    if (session)
      await completeLogin(session, profileLogText, { operation, onLoggedInApplied: () => (isApplied = true) })
    else await keepSession(operation)
    return { success: true }
  } catch (failure) {
    if (!isApplied || !isAuthOperationCurrent(operation)) return giveUp(operation, failure)
    log.warn(rollbackLogText, messageOf(failure))
    await abandonSession()
    // What failed here is the page's own storage, whose messages are not written for the user.
    return { success: false, error: t('stateUi.auth.actionFailed') }
  }
}

/** Ends an action that opened no session. One that was superseded leaves the state to its successor. */
export async function giveUp(operation: AuthOperation, failure: unknown): Promise<AuthActionResult> {
  if (!isAuthOperationCurrent(operation)) return failedResult(staleFailure())
  await keepSession(operation)
  return failedResult(failure)
}

export function failedResult(failure: unknown): AuthActionResult {
  const error = messageOf(failure) || t('stateUi.auth.actionFailed')
  return failure instanceof HttpError ? { success: false, error, errorCode: failure.code } : { success: false, error }
}
