// The syntax tree of a script. Trees are cached and shared between runs, so nobody may change one after the parse.

/** Lines and columns count from 1. */
export interface SourcePosition {
  line: number
  column: number
}

interface Node<Type extends string> extends SourcePosition {
  type: Type
}

export type PineAst = Program
export type PineNode = Program | Statement | Expression | SwitchCase | TypeField | Parameter | Argument

export interface Program extends Node<'Program'> {
  /** 5, unless the script starts with a version directive. */
  version: number
  body: Statement[]
  /** In the order of the source. Absent when nothing was passed over. */
  lapses?: Lapse[]
}

/** A place that is no error, but that the tree doesn't show as it was written. */
export type Lapse = SourcePosition &
  (
    | { kind: 'skipped'; text: string; after: Statement | undefined }
    /** Text in single quotes ends with its line, and text in triple quotes with the script. */
    | { kind: 'unclosedText'; isMultiline: boolean }
  )

export type Statement =
  | ImportStatement
  | BreakStatement
  | ContinueStatement
  | ExpressionStatement
  | VariableDeclaration
  | Assignment
  | MemberAssignment
  | DeclarationStatement
  | IfStatement
  | SwitchStatement
  | ForStatement
  | ForInStatement
  | WhileStatement
  | OnceStatement
  | TypeDeclaration
  | EnumDeclaration
  | FunctionDeclaration

export type VarType = 'none' | 'var' | 'varip'
export type AssignmentOperator = ':=' | '+=' | '-=' | '*=' | '/=' | '%='

export interface ImportStatement extends Node<'ImportStatement'> {
  path: string
  alias: string
}

export type BreakStatement = Node<'BreakStatement'>
export type ContinueStatement = Node<'ContinueStatement'>

export interface ExpressionStatement extends Node<'ExpressionStatement'> {
  expression: Expression
  /** Just after the statement's last token, when that is ")" or "]". */
  end?: SourcePosition
}

export interface VariableDeclaration extends Node<'VariableDeclaration'> {
  /** For `[a, b] = …` this is the first name. */
  name: string
  varType: VarType
  typeAnnotation?: string
  initializer: Expression
  isDestructuring?: true
  destructuredNames?: string[]
}

export interface Assignment extends Node<'Assignment'> {
  name: string
  operator: AssignmentOperator
  value: Expression
}

/** `object.chain[0].chain[1].property := value` */
export interface MemberAssignment extends Node<'MemberAssignment'> {
  object: string
  chain?: string[]
  property: string
  operator: AssignmentOperator
  value: Expression
}

/** `indicator(…)` or `strategy(…)`. The words `study` and `library` declare an indicator. */
export interface DeclarationStatement extends Node<'DeclarationStatement'> {
  kind: 'indicator' | 'strategy'
  /** The name of a positional argument is the empty text. */
  args: { name: string; value: Expression }[]
}

export interface IfStatement extends Node<'IfStatement'> {
  condition: Expression
  consequent: Statement[]
  alternate?: IfStatement | Statement[]
}

/** A `switch`, and also an `if` that is the value of a declaration: each of its branches is then a case. */
export interface SwitchStatement extends Node<'SwitchStatement'> {
  /** The subject. Without one, the value of each case is a condition. */
  expression?: Expression
  cases: SwitchCase[]
  defaultCase?: Statement[]
  /** The name that is declared with the value of the branch taken. */
  assignTo?: string
  assignVarType?: VarType
  destructuredNames?: string[]
}

export interface SwitchCase extends Node<'SwitchCase'> {
  value: Expression
  body: Statement[]
}

export interface ForStatement extends Node<'ForStatement'> {
  variable: string
  start: Expression
  end: Expression
  step?: Expression
  body: Statement[]
}

export interface ForInStatement extends Node<'ForInStatement'> {
  variable: string
  indexVariable?: string
  iterable: Expression
  body: Statement[]
}

export interface WhileStatement extends Node<'WhileStatement'> {
  condition: Expression
  body: Statement[]
}

export interface OnceStatement extends Node<'OnceStatement'> {
  condition?: Expression
  body: Statement[]
}

export interface TypeDeclaration extends Node<'TypeDeclaration'> {
  name: string
  fields: TypeField[]
}

export interface TypeField extends Node<'TypeField'> {
  name: string
  typeAnnotation: string
  defaultValue?: Expression
}

export interface EnumDeclaration extends Node<'EnumDeclaration'> {
  name: string
  members: string[]
  /** One for each member. Absent when no member has a title. */
  memberTitles?: (string | null)[]
}

export interface FunctionDeclaration extends Node<'FunctionDeclaration'> {
  /** A method of a collection, a drawing or a user's type is named "Type.method". */
  name: string
  params: Parameter[]
  body: Statement[]
  isMethod?: true
}

export interface Parameter extends Node<'Parameter'> {
  name: string
  typeAnnotation?: string
  defaultValue?: Expression
}

export type Expression =
  | NumberLiteral
  | StringLiteral
  | BooleanLiteral
  | NaLiteral
  | ColorLiteral
  | Identifier
  | ParenExpression
  | ArrayExpression
  | UnaryExpression
  | BinaryExpression
  | ComparisonExpression
  | LogicalExpression
  | ConditionalExpression
  | MemberExpression
  | IndexExpression
  | FunctionCall

export interface NumberLiteral extends Node<'NumberLiteral'> {
  value: number
}

export interface StringLiteral extends Node<'StringLiteral'> {
  value: string
}

export interface BooleanLiteral extends Node<'BooleanLiteral'> {
  value: boolean
}

export type NaLiteral = Node<'NaLiteral'>

export interface ColorLiteral extends Node<'ColorLiteral'> {
  /** "#" and six or eight hexadecimal digits, as written. */
  value: string
}

export interface Identifier extends Node<'Identifier'> {
  name: string
}

export interface ParenExpression extends Node<'ParenExpression'> {
  expression: Expression
}

export interface ArrayExpression extends Node<'ArrayExpression'> {
  elements: Expression[]
}

export interface UnaryExpression extends Node<'UnaryExpression'> {
  operator: '-' | '+' | 'not'
  operand: Expression
}

interface Operation<Type extends string, Operator> extends Node<Type> {
  operator: Operator
  left: Expression
  right: Expression
}

export type BinaryExpression = Operation<'BinaryExpression', '+' | '-' | '*' | '/' | '%'>
export type ComparisonExpression = Operation<'ComparisonExpression', '==' | '!=' | '>' | '<' | '>=' | '<='>
export type LogicalExpression = Operation<'LogicalExpression', 'and' | 'or'>

export interface ConditionalExpression extends Node<'ConditionalExpression'> {
  condition: Expression
  consequent: Expression
  alternate: Expression
}

/** All links of a chain such as `a.b(c)[1]` share one position, that of the chain's first ".", "(" or "[". */
export interface MemberExpression extends Node<'MemberExpression'> {
  object: Expression
  property: string
  typeArgs?: string[]
}

/** A history reference, or the index of an element. */
export interface IndexExpression extends Node<'IndexExpression'> {
  object: Expression
  index: Expression
}

export interface FunctionCall extends Node<'FunctionCall'> {
  callee: Expression
  args: Argument[]
  /** Just after the closing parenthesis. */
  end: SourcePosition
}

export interface Argument extends Node<'Argument'> {
  name?: string
  value: Expression
}
