type Operation = (...args: never[]) => unknown

type OperationName<Part> = { [Name in keyof Part]: Part[Name] extends Operation ? Name : never }[keyof Part]

type Forwarded<Method, Missing> = Method extends (...args: infer Args) => infer Result
  ? (...args: Args) => Result | Missing
  : never

/**
 * Lets a front class offer a part's operation in one line, with the part's own signature.
 * Where the part is missing, the operation does nothing and answers undefined.
 */
export function forwardTo<Part extends object | undefined>(getPart: () => Part) {
  return <Name extends OperationName<NonNullable<Part>>>(name: Name) =>
    ((...args: never[]) => (getPart() as Record<Name, Operation> | undefined)?.[name](...args)) as unknown as Forwarded<
      NonNullable<Part>[Name],
      Extract<Part, undefined>
    >
}
