import { useEffect } from 'react'
import { create } from 'zustand'
import { useI18n } from '#app/i18n/useI18n.ts'
import { importWithRecovery } from '#app/platform/importWithRecovery.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { holdsSearchText, toSearchText } from '#packages/core/records/toSearchText.ts'

const VOLUME_ALIASES = ['成交量', 'vol', 'volume', 'cjl']
const CATEGORIES_WITH_VOLUME = ['all', 'core', 'volume']
const CHINESE_RUNS = /\p{Script=Han}+/gu
const MAX_CACHED_NAMES = 1024

interface Searchable {
  type: string
  label: string
  name?: string
  desc?: string
}

const log = createLogger('IndicatorModal')
const initialsByName = new Map<string, string>()
const useConverter = create<{ initialsOf?: (chinese: string) => string }>(() => ({}))

/** The converter's dictionary is large, so only a Chinese interface loads it. Returns whether it is there. */
export function usePinyinSearch(): boolean {
  const isChinese = useI18n().locale.startsWith('zh')
  useEffect(() => {
    if (isChinese) loadPinyinConverter().catch((failure) => log.warn('The pinyin search could not be loaded.', failure))
  }, [isChinese])
  return useConverter(({ initialsOf }) => !!initialsOf)
}

export async function loadPinyinConverter(): Promise<void> {
  const { pinyinKeys } = await importWithRecovery(() => import('#market-data/instruments/pinyin/pinyinKeys.ts'))
  useConverter.setState({ initialsOf: (chinese) => pinyinKeys(chinese).initials })
}

/** "BOLL 布林带" gives "BOLL BLD". Until the converter has loaded, the characters stay as they are. */
export function pinyinInitials(name: string): string {
  const { initialsOf } = useConverter.getState()
  if (!initialsOf) return name.toUpperCase()
  const initials = initialsByName.get(name) ?? name.replace(CHINESE_RUNS, initialsOf).toUpperCase()
  if (initialsByName.size < MAX_CACHED_NAMES) initialsByName.set(name, initials)
  return initials
}

/** `query` comes from `toSearchText`. Returns 0 when nothing matches. */
export function scoreIndicatorMatch(query: string, { type, label, name = label, desc = '' }: Searchable): number {
  if (!query) return 1
  const code = toSearchText(type)
  const names = name === label ? [label] : [label, name]
  const labels = names.map(toSearchText)
  const initials = names.map((text) => toSearchText(pinyinInitials(text)))
  if (code === query) return 100
  if (code.startsWith(query)) return 90
  if (labels.some((text) => text.startsWith(query))) return 80
  if (initials.some((text) => text.startsWith(query))) return 70
  if (code.includes(query)) return 60
  if (labels.some((text) => text.includes(query))) return 50
  if (initials.some((text) => text.includes(query))) return 40
  return holdsSearchText(desc, query) ? 20 : 0
}

/** The row of the chart's volume display is no entry of the catalogue, and has its own rule. */
export function isVolumeRowVisible(category: string, query: string, name: string, showsVolume: boolean): boolean {
  const matches = toSearchText(name).includes(query) || VOLUME_ALIASES.some((alias) => alias.startsWith(query))
  return matches && (category === 'active' ? showsVolume : CATEGORIES_WITH_VOLUME.includes(category))
}
