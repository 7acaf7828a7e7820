// The build makes modules of one language out of `firstTexts.ts` and `frameTexts.ts`.
declare module '#locales/firstTexts.ts?*' {
  export const texts: Record<string, import('./assembleCatalog.ts').LocaleCatalog>
}
declare module '#locales/frameTexts.ts?*' {
  export const texts: Record<string, import('./assembleCatalog.ts').LocaleCatalog>
}
