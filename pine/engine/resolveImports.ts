import { messageOf } from '#packages/core/logging/messageOf.ts'
import type { PineLogEntry } from '#packages/core/scripts/PineScriptResult.ts'
import { ScriptModule } from '#pine/interpreter/ScriptModule.ts'
import type { PineExecuteOptions } from '#pine/PineExecuteOptions.ts'
import { resolveBuiltinLibrarySource, stripLibraryExportSyntax } from '#pine/runtime/libraries.ts'
import type { ImportStatement, PineAst } from '#pine/syntax/PineAst.ts'

interface ResolvedImports {
  /** The script with its libraries. */
  module: ScriptModule
  /** One line for each import. An import that fails is a warning; the run goes on without it. */
  logs: PineLogEntry[]
}

/**
 * Loads the libraries that a script imports, and theirs. A library is loaded once, however many import it. What it
 * declares finds one another by plain names, and its imports by the aliases that the library gave them. The script
 * also reaches those inner imports, unless it uses the alias itself. Without a resolver nothing is loaded.
 */
export function resolveImports(
  program: PineAst,
  resolveImport: PineExecuteOptions['resolveImport'],
  parse: (source: string) => PineAst,
): ResolvedImports {
  const logs: PineLogEntry[] = []
  if (!resolveImport) return { module: new ScriptModule(program), logs }
  const innerImports = new Map<string, ScriptModule>()
  /** By path. */
  const loaded = new Map<string, ScriptModule>()
  const loading = new Set<string>()

  const log = (level: PineLogEntry['level'], message: string) => void logs.push({ level, message, barIndex: 0 })

  const importAll = ({ body }: PineAst) => {
    const imports = new Map<string, ScriptModule>()
    for (const statement of body.filter((node) => node.type === 'ImportStatement')) {
      const library = importOne(statement)
      if (!library) continue
      imports.set(statement.alias, library)
      innerImports.set(statement.alias, library)
    }
    return imports
  }

  const importOne = ({ path, alias }: ImportStatement): ScriptModule | undefined => {
    if (loading.has(path)) return log('warn', `import "${path}" 存在循环引用，已跳过`)
    if (!loaded.has(path)) {
      const source = resolveImport(path) ?? resolveBuiltinLibrarySource(path)
      if (!source) return log('warn', notFoundMessage(path, alias))
      loading.add(path)
      try {
        const tree = parse(stripLibraryExportSyntax(source))
        loaded.set(path, new ScriptModule(tree, importAll(tree), path))
      } catch (failure) {
        return log('warn', `import "${path}" (as ${alias}) 解析失败：${messageOf(failure)}`)
      } finally {
        loading.delete(path)
      }
    }
    log('info', `import "${path}" as ${alias} 已加载`)
    return loaded.get(path)
  }

  const direct = importAll(program)
  // An alias whose library is missing leads nowhere, also when a library uses it for another one.
  for (const node of program.body) if (node.type === 'ImportStatement') innerImports.delete(node.alias)
  return { module: new ScriptModule(program, new Map([...innerImports, ...direct])), logs }
}

function notFoundMessage(path: string, alias: string): string {
  return `import "${path}" (as ${alias}) 未找到。可用：① 本地已保存的同名脚本 ② 内置库 MathUtils / SignalUtils。Brindlecove 云端库暂不支持在线拉取。`
}
