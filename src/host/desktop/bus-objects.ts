// Objects that we offer to others on the message bus, and the calls that every such object must answer.
export type BusMethod = {
  /**
   * Type letters of the arguments, back to back. They only describe the method to others: what
   * arrives is not checked against them before `run` gets it.
   */
  takes: string;
  /**
   * Empty: the reply goes out without a body, whatever `run` returned.
   */
  gives: string;
  /**
   * Returns one value for each type in `gives`. If it throws or rejects, the caller learns only
   * "Failed".
   */
  run(...args: never[]): readonly unknown[] | void | Promise<readonly unknown[] | void>;
};
export type BusObject = {
  methods?: Readonly<Record<string, BusMethod>>;
  properties?: Readonly<Record<string, { type: string; read(): unknown }>>;
  /** Name and types of what it tells. */
  signals?: Readonly<Record<string, string>>;
};
type Reply = { signature?: string; body?: readonly unknown[] };

const PROPERTIES = 'org.freedesktop.DBus.Properties';

/** Null: not one of the standard calls. */
export function answerStandardCall(
  interfaceName: string,
  member: string,
  args: readonly unknown[],
  interfaces: ReadonlyMap<string, BusObject>,
): Reply | null {
  // Answered for any path, even one where nothing is served.
  if (interfaceName === 'org.freedesktop.DBus.Peer' && member === 'Ping') return {};
  if (interfaceName === 'org.freedesktop.DBus.Introspectable') {
    return { signature: 's', body: [describeObject(interfaces)] };
  }
  if (interfaceName !== PROPERTIES) return null;

  // An interface that is not served here counts as one without properties: GetAll then gives an
  // empty list, Get gives null.
  const properties = interfaces.get(String(args[0]))?.properties ?? {};
  if (member === 'GetAll') {
    const all = Object.entries(properties).map(([name, { type, read }]) => [name, [type, read()]]);
    return { signature: 'a{sv}', body: [all] };
  }
  // `Set` and unknown names end as null too, which the bus connection answers as an unknown method
  // unless the object serves one itself.
  const property = member === 'Get' ? properties[String(args[1])] : undefined;
  return property ? { signature: 'v', body: [[property.type, property.read()]] } : null;
}

/** Some desktops ask what an object can do before they use it. */
function describeObject(interfaces: ReadonlyMap<string, BusObject>): string {
  const list = (types: string, direction: string) =>
    splitTypes(types)
      .map((type) => `<arg type="${type}"${direction}/>`)
      .join('');
  const describe = ([name, { methods = {}, properties = {}, signals = {} }]: [string, BusObject]) => {
    const parts = [
      ...Object.entries(methods).map(
        ([method, { takes, gives }]) =>
          `<method name="${method}">${list(takes, ' direction="in"')}${list(gives, ' direction="out"')}</method>`,
      ),
      ...Object.entries(properties).map(
        ([property, { type }]) => `<property name="${property}" type="${type}" access="read"/>`,
      ),
      ...Object.entries(signals).map(([signal, types]) => `<signal name="${signal}">${list(types, '')}</signal>`),
    ];
    return `<interface name="${name}">${parts.join('')}</interface>`;
  };
  return `<node>${[...interfaces].map(describe).join('')}</node>`;
}

/** "ia{sv}s" -> "i", "a{sv}", "s" */
export function splitTypes(types: string): string[] {
  const found: string[] = [];
  let current = '';
  let depth = 0;
  for (const letter of types) {
    current += letter;
    if (letter === '(' || letter === '{') depth++;
    if (letter === ')' || letter === '}') depth--;
    // An "a" is only the start of a type, so it waits for what follows. In "ia{sv}s" the "i" is
    // complete at once, while "a{sv}" is complete only when the brace brings the depth back to 0.
    if (depth === 0 && letter !== 'a') found.push(current);
    if (depth === 0 && letter !== 'a') current = '';
  }
  return found;
}
