import { readFileSync } from 'node:fs'
import { posix } from 'node:path'
import { isWithin, listSources } from '#tools/sources.js'
import { compareLanguages, flattenTexts, LOCALES } from './compareLanguages.js'
import { findKeysInCode, groupsOf } from './findKeysInCode.js'

/**
 * Every language has the same keys and placeholders, and every key that the code names exists.
 * A key concerns the paths that hold it and the paths whose code uses it.
 */
export async function checkCatalogs(/** @type {string[]} */ paths) {
  const { texts, unreadable } = await readTexts()
  if (unreadable.length > 0) return unreadable
  const known = new Set(Object.values(texts).flatMap((language) => [...language.keys()]))
  const uses = findUses(paths, groupsOf([...known]))
  const folders = paths.map((path) => path.replace(/^(locales\/.*)\/[\w-]+\.ts$/, '$1'))
  const concerns = (/** @type {string} */ key) =>
    isWithin(`locales/${key.replaceAll('.', '/')}`, folders) || uses.some((use) => use.key === key)
  return [
    ...compareLanguages(texts)
      .filter(({ key }) => concerns(key))
      .map(({ key, fault }) => `${key}: ${fault}`),
    ...uses.filter(({ key }) => !known.has(key)).map(({ key, file }) => `${key}: used in ${file}, but in no catalogue`),
  ]
}

async function readTexts() {
  const texts = Object.fromEntries(LOCALES.map((locale) => [locale, new Map()]))
  const unreadable = []
  for (const file of listSources('locales')) {
    const language = texts[posix.basename(file, '.ts')]
    const prefix = posix.dirname(file).split('/').slice(1).join('.')
    if (!language || !prefix) continue
    try {
      // These files are plain data, so they are valid JavaScript as they stand.
      const module = await import(`data:text/javascript,${encodeURIComponent(readFileSync(file, 'utf8'))}`)
      for (const [key, text] of flattenTexts(Object.values(module)[0], prefix)) language.set(key, text)
    } catch (error) {
      unreadable.push(`${file} is not plain data: ${String(error)}`)
    }
  }
  return { texts, unreadable }
}

function findUses(/** @type {string[]} */ paths, /** @type {Set<string>} */ groups) {
  const files = listSources().filter((file) => /(?<!\.test)\.tsx?$/.test(file) && isWithin(file, paths))
  return files.flatMap((file) => findKeysInCode(readFileSync(file, 'utf8'), groups).map((key) => ({ key, file })))
}
