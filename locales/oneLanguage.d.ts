/** The build makes a module of one language out of `firstTexts.ts`. */
declare module '#locales/firstTexts.ts?*' {
  export const catalog: import('./assembleCatalog.ts').LocaleCatalog
}
