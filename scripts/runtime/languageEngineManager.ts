import { createChanLunReplay } from '#analysis/chanlun/ChanLunReplay.ts'
import { t } from '#app/i18n/i18n.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import type { PineScriptResult } from '#packages/core/scripts/PineScriptResult.ts'
import type { PineEngine, PineValidationIssue } from '#pine/engine/PineEngine.ts'
import type { PineExecuteOptions } from '#pine/PineExecuteOptions.ts'
import type { ScriptLanguage } from './pool/scriptMessages.ts'

/** The engine of the page's own thread, which editors check scripts with. It is large, and loads at its first use. */
export class LanguageEngineManager {
  private engine: PineEngine | undefined

  async getEngine(): Promise<PineEngine> {
    const { PineEngine } = await import('#pine/engine/PineEngine.ts')
    return (this.engine ??= new PineEngine({ createChanLunReplay }))
  }

  getEngineSync(): PineEngine | undefined {
    return this.engine
  }

  async preload(): Promise<void> {
    await this.getEngine()
  }

  async validate(code: string): Promise<PineValidationIssue[]> {
    return (await this.getEngine()).validate(code)
  }

  async execute(code: string, candles: BarColumns, options?: PineExecuteOptions): Promise<PineScriptResult> {
    await this.preload()
    return this.executeSync(code, candles, options)
  }

  /** Blocks the page for the whole run, and throws while the engine is not loaded. */
  executeSync(code: string, candles: BarColumns, options?: PineExecuteOptions): PineScriptResult {
    if (!this.engine) throw new Error(t('scriptingUi.engine.notLoaded'))
    // As in a worker, the shipped libraries are found even when the caller has none of its own.
    return this.engine.execute(code, candles, {
      ...options,
      resolveImport: options?.resolveImport ?? (() => undefined),
    })
  }

  unload(): void {
    this.engine = undefined
  }
}

export const languageEngineManager = new LanguageEngineManager()
onStartFresh(() => languageEngineManager.unload())

export function prefetchLanguageEngine(): Promise<void> {
  return languageEngineManager.preload()
}

/** Finds nothing wrong while the engine loads. An editor awaits `prefetchLanguageEngine` before it saves. */
export function validateScript(code: string): PineValidationIssue[] {
  return languageEngineManager.getEngineSync()?.validate(code) ?? []
}

export function detectLanguageQuick(): ScriptLanguage {
  return 'pine'
}

export function detectLanguage(): { language: ScriptLanguage; confidence: number; reason: string } {
  return { language: detectLanguageQuick(), confidence: 1, reason: t('scriptingUi.detector.pineOnly') }
}
