import { messageOf } from '#packages/core/logging/messageOf.ts'
import type { PineLogEntry } from '#packages/core/scripts/PineScriptResult.ts'
import type { FunctionTable, UserFunction } from '#pine/interpreter/Script.ts'
import type { PineExecuteOptions } from '#pine/PineExecuteOptions.ts'
import { resolveBuiltinLibrarySource, stripLibraryExportSyntax } from '#pine/runtime/libraries.ts'
import type { ImportStatement, PineAst } from '#pine/syntax/PineAst.ts'

interface ResolvedImports {
  /** The imported functions, by "<alias>.<name>". */
  functions: FunctionTable
  /** One line for each import. An import that fails is a warning; the run goes on without it. */
  logs: PineLogEntry[]
}

/**
 * Loads the libraries that a script imports, and theirs. A library is loaded once, however many import it. Its
 * functions find one another by their plain names, and its imports by the aliases that the library gave them. The
 * script also reaches those inner imports, unless it uses the alias itself.
 */
export function resolveImports(
  program: PineAst,
  resolveImport: NonNullable<PineExecuteOptions['resolveImport']>,
  parse: (source: string) => PineAst,
): ResolvedImports {
  const logs: PineLogEntry[] = []
  const everyImported = new Map<string, UserFunction>()
  /** The library's own functions, by path. */
  const loaded = new Map<string, FunctionTable>()
  const loading = new Set<string>()

  const log = (level: PineLogEntry['level'], message: string) => void logs.push({ level, message, barIndex: 0 })

  const importAll = ({ body }: PineAst) => {
    const imported = new Map<string, UserFunction>()
    for (const statement of body.filter((node) => node.type === 'ImportStatement')) {
      for (const [name, userFunction] of importOne(statement) ?? []) {
        imported.set(`${statement.alias}.${name}`, userFunction)
        everyImported.set(`${statement.alias}.${name}`, userFunction)
      }
    }
    return imported
  }

  const importOne = ({ path, alias }: ImportStatement): FunctionTable | undefined => {
    if (loading.has(path)) return log('warn', `import "${path}" 存在循环引用，已跳过`)
    if (!loaded.has(path)) {
      const source = resolveImport(path) ?? resolveBuiltinLibrarySource(path)
      if (!source) return log('warn', notFoundMessage(path, alias))
      loading.add(path)
      try {
        loaded.set(path, load(parse(stripLibraryExportSyntax(source))))
      } catch (failure) {
        return log('warn', `import "${path}" (as ${alias}) 解析失败：${messageOf(failure)}`)
      } finally {
        loading.delete(path)
      }
    }
    log('info', `import "${path}" as ${alias} 已加载`)
    return loaded.get(path)
  }

  const load = (tree: PineAst) => {
    const library = importAll(tree)
    const own = new Map<string, UserFunction>()
    for (const declaration of tree.body.filter((node) => node.type === 'FunctionDeclaration'))
      own.set(declaration.name, { declaration, library })
    for (const [name, userFunction] of own) library.set(name, userFunction)
    return own
  }

  const direct = importAll(program)
  return { functions: new Map([...everyImported, ...direct]), logs }
}

function notFoundMessage(path: string, alias: string): string {
  return `import "${path}" (as ${alias}) 未找到。可用：① 本地已保存的同名脚本 ② 内置库 MathUtils / SignalUtils。Brindlecove 云端库暂不支持在线拉取。`
}
