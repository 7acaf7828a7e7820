import type { Locale } from '#app/i18n/locale.ts'
import { importWithRecovery } from '#app/platform/importWithRecovery.ts'
import { assembleCatalog, type LocaleCatalog } from '#locales/assembleCatalog.ts'
import { EDITION } from '#packages/core/markets/edition.ts'
import { lookupMessage } from './lookupMessage.ts'

/** Replacement texts by dotted key. */
type CatalogOverrides = Record<string, string>

/** Loaders of single files of `locales/` by their path from the root, as a lazy `import.meta.glob` returns them. */
export type CatalogFiles = Record<string, () => Promise<LocaleCatalog>>

/**
 * How much of a language: what a page needs before its first bars, also what stands around its charts, also what else it
 * shows or starts by itself, or all texts.
 */
export type TextScope = 'first' | 'frame' | 'view' | 'all'

export interface CatalogLoaders {
  loadCatalog(locale: Locale, scope: TextScope): Promise<LocaleCatalog>
  loadLearningCenter(locale: Locale): Promise<LocaleCatalog | undefined>
}

const CATALOGS = {
  'zh-CN': () => import('#locales/zh-CN.ts'),
  'zh-TW': () => import('#locales/zh-TW.ts'),
  en: () => import('#locales/en.ts'),
  ja: () => import('#locales/ja.ts'),
  ko: () => import('#locales/ko.ts'),
}
const FIRST_TEXTS = {
  'zh-CN': () => import('#locales/firstTexts.ts?zh-CN'),
  'zh-TW': () => import('#locales/firstTexts.ts?zh-TW'),
  en: () => import('#locales/firstTexts.ts?en'),
  ja: () => import('#locales/firstTexts.ts?ja'),
  ko: () => import('#locales/firstTexts.ts?ko'),
}
const FRAME_TEXTS = {
  'zh-CN': () => import('#locales/frameTexts.ts?zh-CN'),
  'zh-TW': () => import('#locales/frameTexts.ts?zh-TW'),
  en: () => import('#locales/frameTexts.ts?en'),
  ja: () => import('#locales/frameTexts.ts?ja'),
  ko: () => import('#locales/frameTexts.ts?ko'),
}
const VIEW_TEXTS = {
  'zh-CN': () => import('#locales/viewTexts.ts?zh-CN'),
  'zh-TW': () => import('#locales/viewTexts.ts?zh-TW'),
  en: () => import('#locales/viewTexts.ts?en'),
  ja: () => import('#locales/viewTexts.ts?ja'),
  ko: () => import('#locales/viewTexts.ts?ko'),
}
const EARLY_TEXTS = {
  first: [FIRST_TEXTS],
  frame: [FIRST_TEXTS, FRAME_TEXTS],
  view: [FIRST_TEXTS, FRAME_TEXTS, VIEW_TEXTS],
}
const LEARNING_CENTERS = import.meta.glob<{ learningCenter: LocaleCatalog }>('/locales/learningCenter/*.ts')
const OVERRIDE_MODULES = import.meta.glob<Record<string, CatalogOverrides>>('/locales/overrides/global.*.ts')

/** The endings of the tables' names, in the order in which they apply. A language has only the tables it needs. */
const CATALOG_TABLES = ['OVERRIDES', 'COMPLIANCE_OVERRIDES', 'RESIDUE_OVERRIDES', 'LOCALIZE_OVERRIDES']
const LEARNING_CENTER_TABLES = ['LEARNING_CENTER_OVERRIDES', 'LEARNING_CENTER_LOCALIZE_OVERRIDES']

export const catalogLoaders: CatalogLoaders = {
  async loadCatalog(locale, scope) {
    const overrides = loadOverrides(locale, CATALOG_TABLES)
    if (scope === 'all')
      return applyCatalogOverrides((await importWithRecovery(CATALOGS[locale])).catalog, await overrides)
    const files = await Promise.all(
      EARLY_TEXTS[scope].map(async (part) => (await importWithRecovery(part[locale])).texts),
    )
    return applyFittingOverrides(assembleCatalog(Object.assign({}, ...files)), await overrides)
  },
  async loadLearningCenter(locale) {
    const [file, overrides] = await Promise.all([
      importIfPresent(LEARNING_CENTERS[`/locales/learningCenter/${locale}.ts`]),
      loadOverrides(locale, LEARNING_CENTER_TABLES),
    ])
    return file && applyCatalogOverrides(file.learningCenter, overrides)
  },
}

/** Loads only the given files of one language, with the overrides that concern them. */
export async function loadCatalogFiles(locale: Locale, files: CatalogFiles): Promise<LocaleCatalog> {
  const loads = Object.entries(files)
    .filter(([path]) => path.endsWith(`/${locale}.ts`))
    .map(async ([path, load]) => [path.replace('/locales', '.'), await load()] as const)
  const [texts, overrides] = await Promise.all([Promise.all(loads), loadOverrides(locale, CATALOG_TABLES)])
  return applyFittingOverrides(assembleCatalog(Object.fromEntries(texts)), overrides)
}

/** For a part of the catalogue, to which most overrides have nothing to say. */
function applyFittingOverrides(catalog: LocaleCatalog, overrides: CatalogOverrides): LocaleCatalog {
  const fitting = Object.entries(overrides).filter(([key]) => lookupMessage(catalog, key) !== undefined)
  return applyCatalogOverrides(catalog, Object.fromEntries(fitting))
}

async function loadOverrides(locale: Locale, endings: string[]): Promise<CatalogOverrides> {
  if (EDITION !== 'global') return {}
  const tables = await importIfPresent(OVERRIDE_MODULES[`/locales/overrides/global.${locale}.ts`])
  const prefix = `GLOBAL_${locale.toUpperCase().replace('-', '_')}`
  return Object.assign({}, ...endings.map((ending) => tables?.[`${prefix}_${ending}`]))
}

async function importIfPresent<Module>(load: (() => Promise<Module>) | undefined): Promise<Module | undefined> {
  return load && importWithRecovery(load)
}

/**
 * Returns the catalogue with the overrides applied, copying only the groups along each path. An override can only
 * replace an existing text, so one with an outdated key throws.
 */
export function applyCatalogOverrides(catalog: LocaleCatalog, overrides: CatalogOverrides): LocaleCatalog {
  const root = { ...catalog }
  for (const [path, text] of Object.entries(overrides)) {
    const names = path.split('.')
    const leaf = names.pop()!
    let group = root
    for (const name of names) {
      const child = group[name]
      if (typeof child !== 'object') throw new Error(`[i18n] 版本覆盖的词条路径不存在：${path}`)
      group = group[name] = { ...child }
    }
    if (typeof group[leaf] !== 'string') throw new Error(`[i18n] 版本覆盖的词条路径不是字符串叶子：${path}`)
    group[leaf] = text
  }
  return root
}
