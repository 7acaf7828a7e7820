// The build makes modules of one language out of these.
declare module '#locales/firstTexts.ts?*' {
  export const texts: Record<string, import('./assembleCatalog.ts').LocaleCatalog>
}
declare module '#locales/frameTexts.ts?*' {
  export const texts: Record<string, import('./assembleCatalog.ts').LocaleCatalog>
}
declare module '#locales/viewTexts.ts?*' {
  export const texts: Record<string, import('./assembleCatalog.ts').LocaleCatalog>
}
