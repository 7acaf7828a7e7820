// What the page tests of the account share: the service's answers, and reading a screen at once.
import { onTestFinished, vi } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import type { AuthUser } from '#services/auth/api/authReplies.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { adoptCredentials } from '#services/auth/credentials.ts'

/** Returns what the service answers from now on, by method and path. It refuses with an error, and may keep one waiting. */
export async function prepareAnswers(): Promise<Record<string, unknown>> {
  await speak('en')
  const answers: Record<string, unknown> = {}
  vi.stubGlobal('fetch', async (address: string, { method = 'GET' }: RequestInit = {}) => {
    const data = await answers[`${method} ${new URL(address, location.href).pathname}`]
    if (!(data instanceof HttpError)) return Response.json({ success: true, data })
    const { message, code } = data
    return Response.json({ success: false, error: { code, message } }, { status: data.status || 400 })
  })
  onTestFinished(() => void vi.unstubAllGlobals())
  return answers
}

export function signInAnn(more: Partial<AuthUser> = {}): void {
  adoptCredentials('ann', 'ann')
  useAuthStore.setState({
    isLoggedIn: true,
    user: { id: 'ann', username: 'ann', nickname: 'Ann', ...more } as AuthUser,
  })
}

/**
 * All that a screen says and offers, in its order. A field is told by its label, and a picture by its description. A button
 * that is named otherwise than it reads is told by both.
 */
export function contentsOf(root: ParentNode): string[] {
  const parts = root.querySelectorAll<HTMLElement>(
    'h1, h2, h3, p, li, label, img, button, a, .ks-input__hint, [role="alert"], [role="slider"]',
  )
  return [...parts].flatMap((part) => {
    const told = [part.matches('button') && part.textContent.trim(), part.ariaLabel || part.getAttribute('alt')]
    return told.filter(Boolean).join(': ') || part.textContent.trim() || []
  })
}
