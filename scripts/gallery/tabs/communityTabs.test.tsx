import { expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { speak } from '#app/i18n/speak.testing.ts'
import { ToastHost } from '#app/kit/toast/ToastHost.tsx'
import type { CommunityScript } from '#packages/core/wire/community.ts'
import { useCommunityStore } from '#scripts/community/CommunityStore.ts'
import { FavoritesTab } from './communityTabs.tsx'

const MESSAGE = 'Failed to load the list'
const SCRIPT = { id: 'a', kind: 'indicator', title: 'Midline', author: {}, installs: 0 } as CommunityScript

test.each([
  { name: 'an empty list tells of its failed load itself', scripts: [], told: { inList: 1, byToast: 0 } },
  { name: 'a toast tells of it while older rows stay', scripts: [SCRIPT], told: { inList: 0, byToast: 1 } },
])('$name', async ({ scripts, told }) => {
  await speak('en')
  vi.stubGlobal('fetch', () => Promise.resolve(new Response('{}', { status: 400 })))
  onTestFinished(() => void vi.unstubAllGlobals())
  useCommunityStore.setState({ myFavorites: scripts })
  await render(
    <>
      <FavoritesTab isShown onViewDetail={() => {}} onStartPublishing={() => {}} />
      <ToastHost />
    </>,
  )
  await expect.element(page.getByText(MESSAGE).first()).toBeVisible()
  const count = (selector: string) =>
    [...document.querySelectorAll(selector)].filter(({ textContent }) => textContent?.includes(MESSAGE)).length
  expect({ inList: count('.error-state'), byToast: count('.ks-toast') }).toEqual(told)
})
