import type { UdtType } from '#pine/runtime/values/PineUdtObject.ts'
import type { PineEnum } from '#pine/runtime/values/PineValue.ts'
import type { EnumDeclaration, FunctionDeclaration, Program, TypeDeclaration, TypeField } from '#pine/syntax/PineAst.ts'
import { isBuiltinVariable } from './builtinVariables.ts'
import { surveyProgram, type ProgramSurvey } from './surveyNames.ts'

export interface UserFunction {
  readonly declaration: FunctionDeclaration
  readonly module: ScriptModule
}

export interface ScriptType extends UdtType {
  readonly fields: readonly TypeField[]
  readonly module: ScriptModule
}

/** Where a dotted name of a script leads: to a variable that a library declares. */
interface ImportedVariable {
  readonly module: ScriptModule
  readonly name: string
}

/**
 * The names that one script or library can use: its own, and those of its imports with their alias in front. Each
 * library is one module, however many import it, so its variables are shared.
 */
export class ScriptModule {
  readonly functions = new Map<string, UserFunction>()
  readonly types = new Map<string, ScriptType>()
  readonly enums = new Map<string, PineEnum>()
  readonly survey: ProgramSurvey

  constructor(
    readonly program: Program,
    /** The imported libraries by their aliases. */
    readonly imports: ReadonlyMap<string, ScriptModule> = new Map(),
    /** The library's path. The script itself has none. */
    readonly path = '',
  ) {
    this.survey = surveyProgram(program)
    for (const [alias, library] of imports) {
      for (const [name, found] of library.functions) {
        if (found.module === library) this.functions.set(`${alias}.${name}`, found)
      }
      for (const [name, type] of library.types) if (type.module === library) this.types.set(`${alias}.${name}`, type)
      for (const node of library.program.body) {
        if (node.type === 'EnumDeclaration') this.enums.set(`${alias}.${node.name}`, library.enums.get(node.name)!)
      }
    }
    for (const node of program.body) {
      if (node.type === 'FunctionDeclaration') this.functions.set(node.name, { declaration: node, module: this })
      else if (node.type === 'TypeDeclaration') this.types.set(node.name, this.typeOf(node))
      else if (node.type === 'EnumDeclaration') this.enums.set(node.name, this.enumOf(node))
    }
  }

  get isLibrary(): boolean {
    return this.path !== ''
  }

  /** This module and all that it reaches, each after those that it imports. */
  withImports(found = new Set<ScriptModule>()): Set<ScriptModule> {
    for (const library of this.imports.values()) library.withImports(found)
    return found.add(this)
  }

  /** The name under which the run keeps a variable. Each library has its own, apart from the built-in ones. */
  variableKey(name: string): string {
    const isShared = !this.isLibrary || (isBuiltinVariable(name) && !this.survey.writtenNames.has(name))
    return isShared ? name : `${this.path} ${name}`
  }

  /** Finds `lib.N`. */
  findImportedVariable(dottedName: string): ImportedVariable | undefined {
    const [alias = '', name = '', ...members] = dottedName.split('.')
    const module = members.length === 0 ? this.imports.get(alias) : undefined
    return module?.survey.declarationLines.has(name) ? { module, name } : undefined
  }

  /** The method of a type, which is one that was declared or the namespace of a built-in one. */
  findMethod(type: ScriptType | string, name: string): UserFunction | undefined {
    const typeName = typeof type === 'string' ? type : this.nameOfType(type)
    const own = typeName === undefined ? undefined : this.functions.get(`${typeName}.${name}`)
    if (own) return own
    if (typeof type !== 'string') return type.module.functions.get(`${type.name}.${name}`)
    return this.findImported(`${type}.${name}`)
  }

  /** A library's method for numbers, texts and the like, which has no type in front of its name. */
  findImportedMethod(name: string): UserFunction | undefined {
    const found = this.findImported(name)
    return found?.declaration.isMethod ? found : undefined
  }

  private findImported(name: string): UserFunction | undefined {
    for (const alias of this.imports.keys()) {
      const found = this.functions.get(`${alias}.${name}`)
      if (found) return found
    }
    return undefined
  }

  private nameOfType(type: ScriptType): string | undefined {
    if (type.module === this) return type.name
    for (const [name, known] of this.types) if (known === type) return name
    return undefined
  }

  private typeOf({ name, fields }: TypeDeclaration): ScriptType {
    const distinct = [...new Map(fields.map((field) => [field.name, field])).values()]
    const fieldIndexes = new Map(distinct.map((field, index) => [field.name, index]))
    return { name, fields: distinct, fieldIndexes, module: this }
  }

  private enumOf({ name, members, memberTitles }: EnumDeclaration): PineEnum {
    const entries = members.map((member, index) => {
      return [member, { value: `${this.variableKey(name)}.${member}`, title: memberTitles?.[index] ?? member }] as const
    })
    return { tag: '__enum__', members: new Map(entries) }
  }
}
