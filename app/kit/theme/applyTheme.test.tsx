/*
 * Applies themes to the page's root and reads back the resulting styles, attributes and stored
 * colours. Where colours lie over one another, they are painted on a canvas of one pixel, so that
 * the browser does the blending and contrast is measured on the result. The tests share the root
 * and the canvas, and only mocks are undone between them, so a test that depends on a theme
 * applies it first.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { canvasFont } from '#packages/core/theme/canvasFont.ts'
import type { Rgb } from '#packages/core/theme/colorText.ts'
import { THEME_IDS } from '#packages/core/theme/ThemeConfig.ts'
import { applyTheme } from './applyTheme.ts'
import { contrastRatio } from './color/contrast.ts'
import { loadUiFont } from './loadUiFont.ts'
import { useChartTheme } from './useChartTheme.ts'
import './theme.css'

const root = document.documentElement
/**
 * Takes the computed value, which covers variables that the stylesheet derives as well as those
 * set inline.
 */
const read = (name: string) => getComputedStyle(root).getPropertyValue(`--ks-ds-s-${name}`)
const canvas = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true })!

/** Returns the colour that results from painting these variables over one another. */
function paint(...layers: string[]): Rgb {
  // The pixel is not cleared between calls, so the first layer has to be opaque; otherwise the
  // colour of an earlier call would shine through.
  for (const layer of layers) {
    // An undefined variable reads as an empty string, which fillStyle ignores while it keeps its
    // last colour. Without this check a misspelt name would go unnoticed.
    expect(read(layer), layer).not.toBe('')
    canvas.fillStyle = read(layer)
    canvas.fillRect(0, 0, 1, 1)
  }
  const [red, green, blue] = canvas.getImageData(0, 0, 1, 1).data
  return [red!, green!, blue!]
}

afterEach(() => void vi.restoreAllMocks())

test('a change leaves nothing of the theme before, and is kept for the next first frame', () => {
  // A class that does not belong to the theme has to survive the changes.
  root.className = 'own'
  applyTheme('eye-dark')
  const fresh = root.style.cssText
  applyTheme('classic-light', { text: '#111111' }, { highlight: '#ff6d00', grid: '#123456' })
  applyTheme('eye-dark')
  // The whole inline style is compared, so a variable left over from the theme in between would
  // show.
  expect(root.style.cssText).toBe(fresh)
  expect(root.className).toBe('own theme-dark theme-id-eye-dark')
  expect(JSON.parse(localStorage.getItem('ks:boot-theme')!)).toEqual({
    mode: 'dark',
    themeId: 'eye-dark',
    background: '#1c1b19',
    frame: '#242321',
  })
})

// The last row gives the canvas in rgb() notation, while the boot script takes only the "#" form;
// 250, 240, 230 is `#faf0e6` there.
test.each([
  ...THEME_IDS.map((id) => ({ id, background: undefined })),
  { id: 'classic-light', background: 'rgb(250, 240, 230)' },
])('the boot script paints the first frame as $id with the canvas $background left it', async ({ id, background }) => {
  const look = () => ({
    theme: [root.dataset['theme'], root.dataset['themeId']],
    colors: ['canvas', 'seam', 'ring', 'ring-active'].map((name) => {
      // Reading fillStyle back brings the colours into one notation, so equal colours compare
      // equal however they were written.
      canvas.fillStyle = getComputedStyle(root).getPropertyValue(`--ks-boot-${name}`)
      return canvas.fillStyle
    }),
  })
  applyTheme(id, {}, { background })
  const [applied, appliedStyle] = [look(), Array.from(root.style)]
  // With the inline style and both attributes gone, the boot script has to restore them from what
  // applyTheme stored.
  for (const name of ['style', 'data-theme', 'data-theme-id']) root.removeAttribute(name)
  // The load event fires after the script has run, so its effect can be read once this resolves.
  await new Promise((onload) =>
    document.head.append(Object.assign(document.createElement('script'), { src: '/themeBoot.js', onload })),
  )
  expect(look()).toEqual(applied)
  applyTheme('eye-dark')
  // The next theme must remove what the boot script set inline. Only the names are compared,
  // sorted, because their order may differ.
  expect(Array.from(root.style).toSorted()).toEqual(appliedStyle.toSorted())
})

test('an unknown theme is the default, also when storage refuses the start-up colours', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // A failing write must not keep the theme from being applied.
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new Error('full')
  })
  applyTheme('neon')
  expect([root.dataset['themeId'], read('bg-canvas'), read('accent')]).toEqual(['classic-dark', '#0f0f0f', '#777af7'])
})

test('a changed colour takes its own tints along, and an override beats a custom colour', () => {
  applyTheme('classic-dark')
  const downTint = read('price-down-bg')
  applyTheme('classic-dark', { bullish: '#ffffff', highlight: '#ff6d00' }, { bullish: '#010203' })
  // The override `#010203` wins over the custom `#ffffff` and appears in both tints as 1, 2, 3,
  // each with its own opacity. The highlight `#ff6d00` appears as 255, 109, 0, and the tint of the
  // other price direction stays as it was.
  expect(['price-up-bg', 'price-up-muted', 'price-down-bg', 'accent-strong', 'focus-ring-color'].map(read)).toEqual([
    'rgba(1, 2, 3, 0.12)',
    'rgba(1, 2, 3, 0.45)',
    downTint,
    'rgba(255, 109, 0, 0.24)',
    'rgba(255, 109, 0, 0.7)',
  ])
})

test.each(['red', '#12345', '#abcz', 'rgb(1, 2, 3) url(//a.test)', 'rgb(1, 2, 3, var(--x))', 'rgb(1, 2, 3', 7, null])(
  'the stored colour %j never reaches a style',
  (color) => {
    applyTheme('classic-dark')
    const plain = root.style.cssText
    // Sends the value in by both routes, as a custom colour and as an override; an unchanged style
    // means that neither let it through.
    applyTheme('classic-dark', { background: color as string }, { highlight: color })
    expect(root.style.cssText).toBe(plain)
  },
)

test.each(THEME_IDS)('text reaches 4.5:1 in %s, with any accent', (id) => {
  const weak: string[] = []
  const check = (text: string, ...ground: string[]) => {
    // The text is painted over its ground before measuring, so a translucent one counts with the
    // colour it ends up with.
    const ratio = contrastRatio(paint(...ground, text), paint(...ground))
    if (ratio < 4.5) weak.push(`${text} on ${ground.join(' + ')}: ${ratio.toFixed(2)} (accent ${read('accent')})`)
  }
  // The accents run from very light to black. Because `undefined` comes last, the checks after the
  // loop run with the theme's own accent.
  for (const highlight of ['#ffe9a8', '#10204a', '#ff6d00', '#ffffff', '#000000', undefined]) {
    applyTheme(id, {}, { highlight })
    check('fg-on-accent', 'accent-solid')
    check('fg-on-accent', 'accent-solid-hover')
    for (const surface of ['bg-canvas', 'bg-default', 'bg-muted']) {
      check('accent-on-tint', surface)
      check('accent-on-tint', surface, 'bg-selected')
      check('accent-on-strong', surface, 'accent-strong')
      // The selection tint carries no text by itself, so it only has to stand out from its
      // surface, by a ratio of at least 1.08.
      if (contrastRatio(paint(surface, 'bg-selected'), paint(surface)) < 1.08) weak.push(`selection in ${highlight}`)
    }
  }
  check('fg-on-accent', 'danger-solid')
  for (const surface of ['bg-canvas', 'bg-default', 'bg-muted']) {
    for (const text of ['fg-muted', 'price-up-text', 'price-down-text', 'danger', 'success', 'info'])
      check(text, surface)
    for (const ground of ['bg-hover', 'bg-active', 'bg-selected']) check('fg-on-tint', surface, ground)
    for (const tone of ['danger', 'success', 'info']) check(tone, surface, `${tone}-subtle`)
    for (const price of ['price-up', 'price-down']) check(`${price}-text`, surface, `${price}-bg`)
    check('warning-text', surface, 'warning-subtle')
  }
  // Failures are gathered and compared as one text, so a single run names all the weak pairs of a
  // theme.
  expect(weak.join('\n')).toBe('')
})

test('useChartTheme follows the applied colours and keeps its answer while they stay', async () => {
  applyTheme('classic-dark')
  const { result } = await renderHook(useChartTheme)
  applyTheme('eye-light', {}, { bullish: '#010203' })
  await expect
    .poll(() => result.current)
    .toMatchObject({ up: '#010203', palette: ['#5c5fad', '#855800', '#0b6580', '#8f3a9c'] })
  const answer = result.current
  applyTheme('eye-light', {}, { bullish: '#010203' })
  // A late update would arrive after the call, so a few frames pass before the identity is
  // checked.
  for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame)
  expect(result.current).toBe(answer)
})

test('a canvas gets the interface font, whose figures are all as wide', async () => {
  // A canvas draws with a fallback while a web font is not loaded, so the measuring has to wait
  // for it.
  await loadUiFont()
  canvas.font = canvasFont(12, 500)
  expect(canvas.font).toContain('IBM Plex Sans')
  expect(canvas.measureText('1111').width).toBe(canvas.measureText('8000').width)
})
