/*
 * Runs the "@" menu of a text field: it follows the caret, finds the query that ends there,
 * gathers options and writes the picked one into the question. The caret comes from the input's
 * events and the question from the caller, and each render derives the query and the menu from the
 * two. A closed menu and a chosen row are remembered by the place of their "@" and forgotten once
 * no query is found. The caller spreads the input props, offers each key to the key handler and
 * draws the menu model.
 */
import { useEffect, useId, useMemo, useState, type KeyboardEvent } from 'react'
import { flushSync } from 'react-dom'
import { instrumentMentionFor, plainMentionLabel } from '#agent/asking/entry/askedObjects.ts'
import { hasFeature, useAgentPolicy } from '#agent/service/agentPolicy.ts'
import { isComposingKeyEvent } from '#app/kit/interaction/keyEvents.ts'
import { useAlertStore } from '#features/alerts/rules/AlertStore.ts'
import { writtenCodeText } from '#packages/core/instruments/coinVenues.ts'
import { simplifiedText } from '#packages/core/instruments/simplifiedText.ts'
import type { Mention } from '#packages/core/agent/TurnRequest.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { holdsSearchText, toSearchText } from '#packages/core/records/toSearchText.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { searchForComposer, searchInstruments } from './instrumentSearch.ts'
import {
  disambiguateMentionNames,
  findMentionQuery,
  insertMention,
  MAX_MENTIONS,
  type MentionOption,
} from './mentionRanges.ts'

const SEARCH_DELAY_MS = 160
const MAX_OF_KIND = 4
/** The key stays with its row when the catalogue's answer puts others before it. An empty one stands for the first row. */
const FIRST = { start: -1, query: '', key: '' }

/**
 * The caller owns the question and its mentions, and a pick reports both together. While `input`
 * is null a pick does nothing.
 */
interface ComposerText {
  question: string
  mentions: readonly Mention[]
  input: HTMLTextAreaElement | null
  onChange: (question: string, mentions: readonly Mention[]) => void
}

/**
 * `active` is an index into `options`. The row at index i needs the id `listId-i`, because the
 * input's `aria-activedescendant` refers to it.
 */
export interface MentionMenuModel {
  listId: string
  options: readonly MentionOption[]
  active: number
  onPoint: (option: MentionOption) => void
  onPick: (option: MentionOption) => void
  onClose: () => void
}

/** What "@" offers at the caret: instruments and, where the agent can read them, the user's scripts and alerts. */
export function useComposerMentions({ question, mentions, input, onChange }: ComposerText) {
  const listId = useId()
  const readsMemberData = useAgentPolicy(({ policy }) => hasFeature(policy, 'memberData'))
  // Undefined while the field has no focus, which leaves no query and so no menu.
  const [caret, setCaret] = useState<number>()
  // The offset of the "@" whose menu was closed. Typing on behind that "@" does not open it again.
  const [closedAt, setClosedAt] = useState<number>()
  const [chosen, setChosen] = useState(FIRST)

  const found = caret === undefined ? undefined : findMentionQuery(question, caret)
  // The next "@" may stand at the same place.
  if (!found && (closedAt !== undefined || chosen !== FIRST)) {
    // Setting state while rendering makes React render again at once. The condition above ends
    // this after one round, as it compares with the `FIRST` object itself, so a reset must use
    // that object and not a copy.
    setClosedAt(undefined)
    setChosen(FIRST)
  }
  // Hooks have to run in each render, so a missing query becomes an empty one. The options found
  // for it are not shown, since `isOpen` asks for a real query.
  const { query, start } = found ?? { query: '', start: -1 }
  const instruments = useInstruments(query)
  const own = useOwnOptions(query, readsMemberData && found !== undefined)
  const options = useMemo(
    () => disambiguateMentionNames([...instruments, ...own], mentions),
    [instruments, own, mentions],
  )
  const isOpen = found !== undefined && found.start !== closedAt && options.length > 0 && mentions.length < MAX_MENTIONS
  const isSameQuery = chosen.query === query && chosen.start === start
  // A changed query, or a key that is no longer among the options (index -1), falls back to the
  // first row.
  const active = isSameQuery
    ? Math.max(
        0,
        options.findIndex(({ key }) => key === chosen.key),
      )
    : 0
  const choose = ({ key }: MentionOption) => {
    // Pointing at the row that is already chosen changes no state and causes no render.
    if (!isSameQuery || key !== chosen.key) setChosen({ start, query, key })
  }

  const pick = ({ mention }: MentionOption) => {
    if (!found || !input) return
    const next = insertMention(question, found, mention)
    // The text changes at once, so that the next key that is typed already stands behind the name.
    flushSync(() => {
      // An earlier mention with the same id is replaced, so picking an object twice leaves one
      // entry.
      onChange(next.text, [...mentions.filter(({ id }) => id !== mention.id), mention])
      setCaret(next.caret)
    })
    input.focus()
    // The caret can be placed only now that the field holds the new text. An offset set earlier
    // would refer to the old one.
    input.setSelectionRange(next.caret, next.caret)
  }
  const menu: MentionMenuModel | undefined = isOpen
    ? {
        listId,
        options,
        active,
        onPoint: choose,
        onPick: pick,
        onClose: () => setClosedAt(found.start),
      }
    : undefined

  const readCaret = () => {
    if (input && document.activeElement === input) setCaret(input.selectionStart)
  }
  return {
    menu,
    /** Returns whether the menu has taken the key. */
    onKeyDown(event: KeyboardEvent): boolean {
      // While an input method is composing, Enter and the arrows belong to it.
      if (!menu || isComposingKeyEvent(event)) return false
      const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
      const isPick = (event.key === 'Enter' || event.key === 'Tab') && !event.shiftKey
      // Adding the length keeps the remainder from being negative: up from row 0 of 3 gives (0 - 1
      // + 3) % 3 = 2, the last row.
      if (step) choose(options[(active + step + options.length) % options.length]!)
      else if (isPick) pick(options[active]!)
      else return false
      // Otherwise Enter would also break the line, Tab leave the field and an arrow move the
      // caret.
      event.preventDefault()
      return true
    },
    inputProps: {
      // A word that an input method has completed comes without a key.
      onInput: readCaret,
      onSelect: readCaret,
      onKeyUp: readCaret,
      onClick: readCaret,
      onFocus: readCaret,
      onBlur: () => setCaret(undefined),
      'aria-autocomplete': 'list' as const,
      'aria-controls': menu?.listId,
      'aria-activedescendant': menu && `${listId}-${active}`,
    },
  }
}

/** The watchlist's own at once, and the whole catalogue's a moment after the last key. */
function useInstruments(query: string): readonly MentionOption[] {
  const watchlist = useAppStore((state) => state.watchlist)
  const [found, setFound] = useState<{ query: string; stocks: StockInfo[] }>()
  useEffect(() => {
    if (!query) return undefined
    const search = new AbortController()
    // A search may still answer after it was aborted, and its result must not replace a newer one.
    const show = (stocks: StockInfo[]) => search.signal.aborted || setFound({ query, stocks })
    // When the search fails, what the watchlist has stays.
    const find = () => void searchForComposer(query, watchlist, search.signal).then(show, () => {})
    const timer = setTimeout(find, SEARCH_DELAY_MS)
    // Runs before the next query's effect, so fast typing keeps restarting the delay and only a
    // pause starts a search.
    return () => {
      clearTimeout(timer)
      search.abort()
    }
  }, [query, watchlist])
  return useMemo(() => {
    const listed = query ? searchInstruments(watchlist, query) : watchlist.slice(0, MAX_OF_KIND)
    // An answer counts only for the query it was made for. Until it arrives, the watchlist's
    // matches are shown, never the rows of the previous query.
    const stocks = query && found?.query === query ? found.stocks : listed
    return stocks.flatMap((stock) => {
      // An instrument for which no mention can be made is left out.
      const mention = instrumentMentionFor(stock)?.mentions[0]
      return mention ? [{ key: mention.id, mention, detail: writtenCodeText(stock) }] : []
    })
  }, [watchlist, query, found])
}

function useOwnOptions(query: string, isOffered: boolean): readonly MentionOption[] {
  const scripts = useScriptStore((state) => state.savedScripts)
  const alerts = useAlertStore((state) => state.alerts)
  return useMemo(() => {
    if (!isOffered) return []
    const text = toSearchText(simplifiedText(query))
    // The kind in the key keeps a script and an alert with the same id apart. The cut comes after
    // the filter, so up to four matches of each kind remain, and a name that is empty as a label
    // drops out.
    const optionsOf = (kind: Mention['kind'], items: readonly { id: string; name: string }[]) =>
      items
        .map(({ id, name }) => ({ key: `${kind}:${id}`, mention: { kind, id, name: plainMentionLabel(name) } }))
        .filter(({ mention: { name } }) => name && holdsSearchText(simplifiedText(name), text))
        .slice(0, MAX_OF_KIND)
    const stored = alerts.flatMap(({ cloudAlertId, name }) => (cloudAlertId ? [{ id: cloudAlertId, name }] : []))
    // The agent reads the service's copies, so a script that has not been synced yet can't be found by it.
    const titled = scripts.flatMap(({ cloudId, title }) => (cloudId ? [{ id: cloudId, name: title }] : []))
    return [...optionsOf('script', titled), ...optionsOf('alert', stored)]
  }, [isOffered, query, scripts, alerts])
}
