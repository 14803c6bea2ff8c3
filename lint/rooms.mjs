/** Who may import from whom. An import is judged by where it leads, however deep in its room a file lies. */
import { dirname, join, relative, resolve, sep } from 'node:path';

/** From the ground up: a room imports from itself and from those before it. */
const layers = ['platform', 'shell', 'widgets', 'navigation', 'accounts', 'kit', 'family', 'root'];

/** Declarations that the app and the sandbox share. */
const sharedWithSandbox = ['src/shell/settings', 'src/devices/record', 'src/platform/phoneWire'];

const project = join(import.meta.dirname, '..');
const toProjectPath = path => relative(project, path).replaceAll(sep, '/');

/** The files that lie directly in `src/devices/` serve all families, as the kit does. */
function findRoom(path) {
  const [top, room, folder, ...deeper] = path.split('/');
  if (top !== 'src') return { room: top };
  if (folder === undefined) return { room: 'root' };
  if (room !== 'devices') return { room };
  return folder === 'kit' || !deeper.length ? { room: 'kit' } : { room: 'family', family: folder };
}

const isTest = path => /\.test\.\w+$|^(src\/testing|e2e|scripts)\//.test(path);

/** Why the file may not import the package, if it may not. */
function checkPackageImport(file, name) {
  const { room } = findRoom(file);
  if (room === 'shell' && /^(react|expo|@react)/.test(name)) return 'The shell draws nothing and knows no toolkit.';
  if (name.startsWith('expo') && layers.includes(room) && room !== 'platform' && room !== 'root')
    return 'What the phone offers is reached through a pair in src/platform/.';
}

/** Why the file may not import the other, if it may not. */
function checkFileImport(file, target) {
  const [from, to] = [findRoom(file), findRoom(target)];
  if (from.room === 'sandbox')
    return target.startsWith('src/') && !sharedWithSandbox.includes(target.replace(/\.\w+$/, ''))
      ? `Two sides that share a mistake can't find it: the sandbox reads only ${sharedWithSandbox.join(', ')}.`
      : undefined;
  if (to.room === 'sandbox') return "Two sides that share a mistake can't find it: the app never reads the sandbox.";
  if (to.room === 'testing') return isTest(file) ? undefined : 'Only tests use src/testing/.';
  if (to.room === 'modules') return from.room === 'platform' ? undefined : 'Only src/platform/ calls native modules.';
  if (from.room === 'testing' || to.room === 'assets') return undefined;
  if (!layers.includes(from.room)) return `src/${from.room}/ is no known room: give it its place in lint/rooms.mjs.`;
  if (from.family && to.family && from.family !== to.family)
    return `The family ${from.family} imports from ${to.family}: what two need moves to devices/kit/ or widgets/.`;
  if (layers.indexOf(to.room) > layers.indexOf(from.room))
    return `${from.room} may not import from ${to.family ?? to.room}: the order of rooms is ${layers.join(', ')}.`;
}

export const rooms = {
  create(context) {
    const file = toProjectPath(context.filename);
    const check = ({ source }) => {
      const name = source?.value;
      if (typeof name !== 'string') return;
      const message = name.startsWith('.')
        ? checkFileImport(file, toProjectPath(resolve(dirname(context.filename), name)))
        : checkPackageImport(file, name);
      if (message) context.report({ node: source, message });
    };
    return {
      ImportDeclaration: check,
      ImportExpression: check,
      TSImportType: check,
      ExportNamedDeclaration: check,
      ExportAllDeclaration: check,
    };
  },
};
