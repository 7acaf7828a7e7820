/*
 * Lets the user paste instrument codes, shows what was recognized and imports the result. The text
 * is limited, then parsed under the chosen market and asset class, and after a short pause the
 * parsed instruments are verified. The preview and the import button both work from that
 * verification, and the button stays disabled while it is under way. The import itself is the
 * caller's `onImport`: the dialog closes when it resolves and shows the message when it rejects.
 */
import { useEffect, useMemo, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Dialog, DialogPortal } from '#app/kit/dialog/Dialog.tsx'
import { DialogContent } from '#app/kit/dialog/DialogContent.tsx'
import {
  DialogBody,
  DialogCloseButton,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '#app/kit/dialog/dialogParts.tsx'
import { Select } from '#app/kit/form/field/Select.tsx'
import { Textarea } from '#app/kit/form/field/Textarea.tsx'
import { ErrorLine } from '#app/kit/status/ErrorLine.tsx'
import { isWordOfInstrumentName, useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { byEdition } from '#packages/core/markets/edition.ts'
import {
  DEFAULT_IMPORT_ASSET,
  IMPORT_ASSETS,
  IMPORT_MARKETS,
  IMPORT_VERIFY_DELAY_MS,
  MAX_IMPORT_STOCKS,
  type ImportAssetId,
  type ImportMarketId,
} from './importTables.ts'
import { limitImportText, parseImportText, type ImportParseResult } from './parseImportText.ts'
import { verifyImportStocks, type ImportVerification } from './verifyImportStocks.ts'
import './WatchlistImportDialog.css'

/**
 * The global edition starts with US codes and the Chinese one with mainland codes.
 */
const FIRST_MARKET = byEdition<ImportMarketId>({ cn: 'cn', global: 'us' })
/**
 * How many entries the preview spells out. The counts beside them still cover the whole list.
 */
const LISTED = { importable: 12, refused: 6 }
/** Characters. An edit leaves the text's beginning or its end as it was, and another list changes both. */
const UNCHANGED_LENGTH = 20

interface WatchlistImportDialogProps {
  onClose: () => void
  /** The dialog shows a rejection's message, and stays open. */
  onImport: (stocks: StockInfo[]) => Promise<void>
}

export function WatchlistImportDialog({ onClose, onImport }: WatchlistImportDialogProps) {
  const { t } = useI18n()
  const [marketId, setMarketId] = useState<ImportMarketId>(FIRST_MARKET)
  // Has to be an asset of `FIRST_MARKET`. Both markets that it can be do list stocks.
  const [assetId, setAssetId] = useState<ImportAssetId>('stock')
  // The text and its mark change together, so that no render pairs a new text with the old mark.
  const [{ text, isCut }, setText] = useState({ text: '', isCut: false })
  // While this is true, both buttons are disabled and `onOpenChange` is ignored, so the dialog
  // stays until the import has settled.
  const [isImporting, setImporting] = useState(false)
  const [error, setError] = useState('')
  // The memo is needed for more than speed: `useVerification` recognizes a list by its identity. A
  // new array at every render would restart the verification each time, and no answer would ever
  // match.
  const parsed = useMemo(() => parseImportText(text, marketId, assetId), [text, marketId, assetId])
  const verification = useVerification(parsed.stocks)
  const { importable, isVerifying } = verification
  const toOption = ({ id, labelKey }: { id: string; labelKey: string }) => ({ value: id, label: t(labelKey) })

  /** What has been cut off is still missing while the rest is edited. */
  function changeText(value: string): void {
    const limited = limitImportText(value)
    // Typing in the middle keeps both ends and typing at the end keeps the beginning, so the mark
    // stays. Pasting another list, or emptying the box, matches neither end, and then only the new
    // text's own cut counts.
    const isEdited =
      value.slice(0, UNCHANGED_LENGTH) === text.slice(0, UNCHANGED_LENGTH) ||
      value.slice(-UNCHANGED_LENGTH) === text.slice(-UNCHANGED_LENGTH)
    setText({ ...limited, isCut: limited.isCut || (isCut && isEdited) })
  }

  function chooseMarket(id: ImportMarketId): void {
    setMarketId(id)
    // The markets don't share all assets: `etf` under `cn` has no counterpart under `global`.
    // Keeping it would make the lookup of the asset's hint find nothing, and rendering would fail.
    setAssetId(DEFAULT_IMPORT_ASSET[id])
  }

  // Sends the verified instruments, not the parsed ones. An earlier message is cleared first, so
  // that it doesn't stand beside a new attempt.
  async function runImport(): Promise<void> {
    setError('')
    setImporting(true)
    try {
      await onImport(importable)
      onClose()
    } catch (failure) {
      // A failure with an empty message still gets a text, as an empty `error` would show no line
      // at all.
      setError(messageOf(failure) || t('panelExtras.batchImport.importFailed'))
    } finally {
      // Runs after a failure too, which makes the buttons usable for another try.
      setImporting(false)
    }
  }

  return (
    <Dialog open onOpenChange={() => isImporting || onClose()}>
      <DialogPortal>
        <DialogContent size="md">
          <DialogHeader>
            <DialogTitle>{t('panelExtras.batchImport.title')}</DialogTitle>
            <DialogCloseButton label={t('panelExtras.batchImport.closeAria')} disabled={isImporting} />
          </DialogHeader>
          <DialogDescription>{t('panelExtras.batchImport.subtitle')}</DialogDescription>
          <DialogBody className="watchlist-import">
            <div className="watchlist-import__choices">
              <label>
                {t('panelExtras.batchImport.market')}
                <Select
                  fullWidth
                  aria-label={t('panelExtras.batchImport.selectMarket')}
                  options={IMPORT_MARKETS.map(toOption)}
                  value={marketId}
                  onChange={(event) => chooseMarket(event.target.value as ImportMarketId)}
                />
              </label>
              <label>
                {t('panelExtras.batchImport.asset')}
                <Select
                  fullWidth
                  aria-label={t('panelExtras.batchImport.selectAsset')}
                  options={IMPORT_ASSETS[marketId].map(toOption)}
                  value={assetId}
                  onChange={(event) => setAssetId(event.target.value as ImportAssetId)}
                />
                {t(IMPORT_ASSETS[marketId].find(({ id }) => id === assetId)!.hintKey)}
              </label>
            </div>
            <Textarea
              fullWidth
              autoFocus
              rows={6}
              spellCheck={false}
              label={t('panelExtras.batchImport.codeLabel')}
              hint={t('panelExtras.batchImport.fullCodeHint')}
              placeholder={`${t(IMPORT_MARKETS.find(({ id }) => id === marketId)!.hintKey)}\n${t('panelExtras.batchImport.textareaPlaceholder')}`}
              value={text}
              onChange={(event) => changeText(event.target.value)}
            />
            <ImportPreview parsed={parsed} isTextCut={isCut} {...verification} />
            {error && <ErrorLine>{error}</ErrorLine>}
          </DialogBody>
          <DialogFooter>
            <Button variant="secondary" disabled={isImporting} onClick={onClose}>
              {t('panelExtras.batchImport.cancel')}
            </Button>
            <Button
              variant="primary"
              disabled={importable.length === 0 || isVerifying || isImporting}
              onClick={() => void runImport()}
            >
              {t(
                isVerifying
                  ? 'panelExtras.batchImport.matching'
                  : isImporting
                    ? 'panelExtras.batchImport.importing'
                    : 'panelExtras.batchImport.importOneClick',
              )}
            </Button>
          </DialogFooter>
        </DialogContent>
      </DialogPortal>
    </Dialog>
  )
}

/**
 * Sums up the parse and the verification in one status line, followed by the first names, the
 * refused codes and the words that nothing could be made of.
 */
function ImportPreview({
  parsed,
  isTextCut,
  importable,
  refused,
  isVerifying,
}: { parsed: ImportParseResult; isTextCut: boolean } & ReturnType<typeof useVerification>) {
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  const { stocks, invalidTokens, totalTokens } = parsed
  // "600519 岚川酒业" has the name of its instrument beside the code, which only the catalogue can tell.
  const unrecognized = isVerifying
    ? []
    : invalidTokens.filter((token) => !importable.some((stock) => isWordOfInstrumentName(token, stock)))
  const countOf = (reason: ImportVerification['reason']) => refused.filter((result) => result.reason === reason).length
  // Both conditions are needed. Exactly 200 tokens that give 200 instruments lose nothing, and 250
  // tokens with many repeats may stay below 200 instruments.
  const isCut = stocks.length === MAX_IMPORT_STOCKS && totalTokens > MAX_IMPORT_STOCKS
  // In the order of display. A count of zero drops its remark, which is how the limit's entry
  // disappears when nothing was cut.
  const counted: [key: string, count: number][] = [
    ['panelExtras.batchImport.notInCatalog', countOf('not-found')],
    ['panelExtras.batchImport.catalogUnavailable', countOf('catalog-unavailable')],
    ['panelExtras.batchImport.onlyFirst', isCut ? MAX_IMPORT_STOCKS : 0],
    ['panelExtras.batchImport.unrecognizedCount', unrecognized.length],
  ]
  const remarks = counted.filter(([, count]) => count > 0).map(([key, count]) => t(key, { count }))
  if (isTextCut) remarks.push(t('panelExtras.batchImport.textCut'))
  if (isVerifying) remarks.push(t('panelExtras.batchImport.validating'))

  return (
    <div className="watchlist-import__preview">
      <p role="status">
        {t('panelExtras.batchImport.recognizedPrefix')}
        <strong>{importable.length}</strong>
        {[t('panelExtras.batchImport.recognizedSuffix'), ...remarks].join(' · ')}
      </p>
      {importable.length > 0 && <p>{listFirst(importable.map(nameOf), LISTED.importable)}</p>}
      {refused.length > 0 && (
        <p data-refused>
          {t('panelExtras.batchImport.notImportable')}
          {listFirst(
            refused.map(({ stock }) => toQualifiedCode(stock)),
            LISTED.refused,
          )}
        </p>
      )}
      {countOf('not-found') > 0 && <p>{t('chartUi.quickSearch.invented')}</p>}
      {unrecognized.length > 0 && (
        <p data-refused>
          {t('panelExtras.batchImport.unrecognized')}
          {listFirst(unrecognized, LISTED.refused)}
        </p>
      )}
    </div>
  )
}

/** Until the catalogue has answered for this very list, every parsed instrument counts as importable. */
function useVerification(stocks: StockInfo[]) {
  // The answer is stored with the list that it belongs to, so that an answer for an older text can
  // be told apart.
  const [answer, setAnswer] = useState<{ stocks: StockInfo[]; results: ImportVerification[] }>()
  useEffect(() => {
    // An empty list needs no request, and it doesn't count as being verified below.
    if (stocks.length === 0) return
    const run = new AbortController()
    // Each new list clears the timer of the one before, so quick typing leads to one verification
    // after the last change rather than one per key.
    const pause = setTimeout(() => {
      void verifyImportStocks(stocks, run.signal).then(
        (results) => run.signal.aborted || setAnswer({ stocks, results }),
      )
    }, IMPORT_VERIFY_DELAY_MS)
    // Covers both stages: a run that is still waiting never starts, and one that has started is
    // told to stop. Its late result is dropped by the check of `aborted`.
    return () => {
      clearTimeout(pause)
      run.abort()
    }
  }, [stocks])

  // Compares identities, not contents. Between an edit and its answer the parsed list is shown
  // right away, while `isVerifying` keeps it from being imported.
  if (answer?.stocks !== stocks) return { importable: stocks, refused: [], isVerifying: stocks.length > 0 }
  // Two spellings, such as BTC and BTC/USDT, may turn out to be one instrument.
  const verified = new Map(
    answer.results.filter((result) => result.verified).map(({ stock }) => [toQualifiedCode(stock), stock]),
  )
  // The map merges by qualified code: a repeated instrument keeps the place of its first spelling.
  // Refused results are not merged, so each of them counts.
  return {
    importable: [...verified.values()],
    refused: answer.results.filter((result) => !result.verified),
    isVerifying: false,
  }
}

/**
 * The ellipsis appears only when something was left out: with a limit of 12, twelve texts have
 * none and thirteen do.
 */
function listFirst(texts: string[], count: number): string {
  return texts.slice(0, count).join(', ') + (texts.length > count ? ' …' : '')
}
