// Runs before the page's own code. The first frame gets the colours of the last visit, which
// app/kit/theme/applyTheme.ts stores.
;(function themeBoot() {
  try {
    const { mode, themeId, background, frame } = JSON.parse(localStorage.getItem('ks:boot-theme') ?? '{}')
    const root = document.documentElement
    if (mode === 'light' || mode === 'dark') root.setAttribute('data-theme', mode)
    if (typeof themeId === 'string' && /^[a-z-]{1,32}$/.test(themeId)) root.setAttribute('data-theme-id', themeId)

    const canvas = typeof background === 'string' ? background.trim() : ''
    if (/^#[\da-f]{3,8}$/i.test(canvas)) {
      root.style.setProperty('--ks-ds-s-bg-canvas', canvas)
      root.style.setProperty('--ks-boot-canvas', canvas)
      document.querySelector('meta[name="theme-color"]')?.setAttribute('content', frame ?? canvas)
    }
    if (mode === 'light') {
      root.style.setProperty('--ks-boot-seam', 'rgba(0, 0, 0, 0.06)')
      root.style.setProperty('--ks-boot-ring', '#e4e4e7')
      root.style.setProperty('--ks-boot-ring-active', '#a1a1aa')
    }
  } catch {
    // Without a readable record the first frame is dark, as on a first visit.
  }
})()

// The service may end between the page and its first script. Loading the page once more either works, or shows the
// browser's own message in place of a spinner that never ends.
addEventListener(
  'error',
  ({ target }) => {
    const [visit] = performance.getEntriesByType('navigation')
    const isFirstTry = visit instanceof PerformanceNavigationTiming && visit.type !== 'reload'
    if (target instanceof HTMLScriptElement && isFirstTry) setTimeout(() => location.reload(), 2000)
  },
  true,
)
