import regular from '@fontsource/ibm-plex-sans/files/ibm-plex-sans-latin-400-normal.woff2?inline'
import semibold from '@fontsource/ibm-plex-sans/files/ibm-plex-sans-latin-600-normal.woff2?inline'

const face = (weight: number, file: string) =>
  `@font-face { font-family: 'IBM Plex Sans'; font-weight: ${weight}; src: url(${file}) format('woff2'); }`

/** A picture can't fetch anything, so it carries the interface font. */
export const POSTER_FONTS = [face(400, regular), face(600, semibold)].join('\n')
