/*
 * Mounts a page that shows one lazily loaded screen twice, with a translated text and a button for
 * changing the language. Two helpers are put on window for the tests to call by name.
 */
import { Suspense } from 'react'
import { createRoot } from 'react-dom/client'
import { localeStore } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { lazyWithRetry } from '#app/kit/loading/lazyWithRetry.tsx'
import { importWithRecovery } from '#app/platform/importWithRecovery.ts'
import { askBeforeLeaving, unsavedContentRegistry } from '#services/updates/unsavedContentRegistry.ts'

/**
 * No retries, so a failed load shows at once.
 */
const Screen = lazyWithRetry(() => import('./Screen.tsx'), 'Screen', 'The screen', { retries: 0 })

/** As another part of the page would. Being a second importer, it also moves `visits.ts` out of the screen's file. */
async function importAgain(): Promise<number> {
  // The screen has counted 1 when it was evaluated once, so this returns 2.
  await importWithRecovery(() => import('./Screen.tsx'))
  return (await import('./visits.ts')).countVisit()
}
const beginDraft = () => unsavedContentRegistry.register('draft', 'A draft')
Object.assign(window, { importAgain, beginDraft })
askBeforeLeaving()

function Page() {
  const { t } = useI18n()
  return (
    <Suspense>
      <button onClick={() => void localeStore.getState().setLocale('ja')}>Japanese</button>
      <p>{t('common.close')}</p>
      <Screen />
      <Screen />
    </Suspense>
  )
}

// Renders after English is set, so the first text is not in another language.
void localeStore
  .getState()
  .setLocale('en')
  .then(() => createRoot(document.getElementById('root')!).render(<Page />))
