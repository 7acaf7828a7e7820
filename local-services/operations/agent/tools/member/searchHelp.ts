import { z } from 'zod'
import { loadCatalogFiles, type CatalogFiles } from '#app/i18n/catalog/catalogLoaders.ts'
import type { Turns } from '#local-services/http/turns.ts'
import { defineTool } from '#local-services/operations/agent/tools/AgentTool.ts'
import type { Language, Texts } from '#local-services/operations/api/languages.ts'
import type { Documents } from '#local-services/operations/storage/Documents.ts'
import { readSyncedValue } from '#local-services/operations/workspace/syncRoutes.ts'
import type { LocaleCatalog } from '#locales/assembleCatalog.ts'
import { EDITION } from '#packages/core/markets/edition.ts'
import { fieldsOf, type Fields } from '#packages/core/records/readFields.ts'
import { cutText } from '#packages/core/records/trimmedText.ts'
import {
  getEffectiveShortcut,
  UNBOUND_SHORTCUT,
  type CustomShortcuts,
} from '#packages/core/shortcuts/customShortcuts.ts'
import { DEFAULT_SHORTCUTS } from '#packages/core/shortcuts/shortcutTable.ts'

const MAX_FOUND = 8
const MAX_TEXT_LENGTH = 600
/** A word of the title says more about a help text than one of its body. */
const TITLE_WEIGHT = 3
/** Of the best score. */
const LEAST_PART = 0.4

const FILES = {
  ...import.meta.glob('/locales/{platformUi/firstRunTask,shortcutItems}/*.ts', { import: 'default' }),
  ...import.meta.glob('/locales/settings/{tabs,appearance,chart,drawing,alerts,review,language}/*.ts', {
    import: 'default',
  }),
  ...import.meta.glob('/locales/learningCenter/*.ts', { import: 'learningCenter' }),
} as CatalogFiles

export interface HelpText {
  kind: 'first step' | 'shortcut' | 'setting' | 'lesson'
  title: string
  text: string
  /** Such as "Alt+W". */
  keys?: string
}

const args = z.object({
  question: z
    .string()
    .min(1)
    .max(200)
    .optional()
    .describe('What the user wants to do, in the language of the question. Without it, the first steps.'),
})

export const searchHelp = defineTool({
  purpose:
    'How this program is used: first steps, keyboard shortcuts, settings and lessons. Name buttons and keys as they are named here, in bold.',
  args,
  gives: undefined,
  hasOthersWords: false,
  async run({ question }: z.output<typeof args>, { language, docs, turns }) {
    const texts = await readHelp(language, docs)
    const found = question ? await rank(texts, question, turns) : texts.filter(({ kind }) => kind === 'first step')
    return { data: { found: found.slice(0, MAX_FOUND) } }
  },
})

async function readHelp(language: Language, docs: Documents): Promise<HelpText[]> {
  const catalog = await loadCatalogFiles(language, FILES)
  const groupAt = (...names: string[]) => names.reduce((group, name) => fieldsOf(group[name]), fieldsOf(catalog))
  const steps = Object.values(groupAt('platformUi', 'firstRunTask', 'tasks')).map((task): HelpText => {
    const { label, description } = fieldsOf(task)
    return { kind: 'first step', title: String(label), text: String(description) }
  })
  const lessons = Object.values(groupAt('learningCenter', 'lessons')).map((lesson): HelpText => {
    const { title, ...rest } = lesson as LocaleCatalog & { title: string }
    return { kind: 'lesson', title, text: cutText(textsIn(rest).join(' '), MAX_TEXT_LENGTH) }
  })
  const custom = fieldsOf(readSyncedValue(docs, 'customShortcuts')) as CustomShortcuts
  const items = groupAt('shortcutItems')
  const shortcuts = DEFAULT_SHORTCUTS.filter(({ editions }) => !editions || editions.includes(EDITION)).flatMap(
    ({ id }): HelpText[] => {
      const { label, description } = fieldsOf(items[id])
      const keys = getEffectiveShortcut(id, custom)
      if (keys === UNBOUND_SHORTCUT) return []
      return [{ kind: 'shortcut', title: String(label), text: String(description), keys }]
    },
  )
  return [...steps, ...lessons, ...shortcuts, ...settingsIn(fieldsOf(catalog['settings']), language)]
}

const SETTINGS: Texts = { 'zh-CN': '设置', 'zh-TW': '設定', en: 'Settings', ja: '設定', ko: '설정' }

/** Those that the dialog explains, each with the tab that holds it. */
function settingsIn(catalog: Fields, language: Language): HelpText[] {
  return Object.entries(fieldsOf(catalog['tabs'])).flatMap(([tab, name]) => {
    const texts = fieldsOf(catalog[tab])
    const place = `${SETTINGS[language]} › ${String(name)}`
    return Object.entries(texts).flatMap(([key, title]): HelpText[] => {
      const explained = texts[`${key}Desc`]
      if (typeof title !== 'string' || (explained === undefined && !UNEXPLAINED.includes(`${tab}.${key}`))) return []
      return [{ kind: 'setting', title, text: [place, explained].filter(Boolean).join(' · ') }]
    })
  })
}

/** Their names say enough. */
const UNEXPLAINED = ['appearance.theme', 'language.displayLanguage', 'alerts.sound', 'alerts.systemNotif']

function textsIn(catalog: LocaleCatalog): string[] {
  return Object.values(catalog).flatMap((part) => (typeof part === 'string' ? part : textsIn(part)))
}

/** Those that share words with the question, the best first. A word that stands in many texts says little. */
async function rank(texts: readonly HelpText[], question: string, turns: Turns): Promise<HelpText[]> {
  const words = await turns.map(texts, ({ title, text }) => ({ title: wordsIn(title), text: wordsIn(text) }))
  const weights = [...wordsIn(question)].map((word) => {
    const holders = words.filter(({ title, text }) => title.has(word) || text.has(word)).length
    return [word, Math.log((texts.length + 1) / (holders + 1))] as const
  })
  const scoreOf = ({ title, text }: (typeof words)[number]) =>
    weights.reduce((sum, [word, weight]) => {
      return sum + weight * (Number(text.has(word)) + TITLE_WEIGHT * Number(title.has(word)))
    }, 0)
  const found = texts
    .map((text, index) => ({ text, score: scoreOf(words[index]!) }))
    .filter(({ score }) => score > 0)
    .toSorted((a, b) => b.score - a.score)
  // Texts that share only a common word with the question would bury the one that answers it.
  return found.filter(({ score }) => score >= found[0]!.score * LEAST_PART).map(({ text }) => text)
}

/** One word for one thing, also where people and the settings write it differently. */
const SAME_WORDS: readonly [written: string, meant: string][] = [
  ['colour', 'color'],
  ['配色', '颜色'],
  ['顏色', '颜色'],
]

/** Chinese, Japanese and Korean words have no safe borders, so each pair of characters counts as one. */
function wordsIn(text: string): Set<string> {
  const words = new Set<string>()
  const plain = SAME_WORDS.reduce((rest, [written, meant]) => rest.replaceAll(written, meant), text.toLowerCase())
  for (const [run] of plain.matchAll(
    /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}ー]+|\p{Script=Hangul}+|[\p{L}\p{N}]+/gu,
  )) {
    if (/^[\p{Script=Latin}\p{N}]+$/u.test(run)) words.add(run.replace(/(?<=\w{3})s$/, ''))
    else for (let start = 0; start < Math.max(1, run.length - 1); start++) words.add(run.slice(start, start + 2))
  }
  return words
}
