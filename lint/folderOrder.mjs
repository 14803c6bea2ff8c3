/** Checks which folders and packages a file may import from. */
import { dirname, join, relative, resolve, sep } from 'node:path';

/**
 * The folders of `src/`. A file may import from its own layer and from those before it. "kit" includes the files
 * directly in `src/devices/`, "family" means the other folders there, and "root" the files directly in `src/`.
 */
const layers = ['platform', 'shell', 'widgets', 'navigation', 'accounts', 'kit', 'family', 'root'];

/** Files of the app that the sandbox may import. */
const sharedWithSandbox = ['src/shell/settings', 'src/devices/record', 'src/platform/phoneProtocol'];

const reasonForSeparation = 'If both used the same code for messages, they would not notice a mistake in it.';

const project = join(import.meta.dirname, '..');
const toProjectPath = path => relative(project, path).replaceAll(sep, '/');

/** Returns the layer of a file in `src/`, and the top folder of any other file. */
function findLayer(path) {
  const [top, folder, subfolder, ...rest] = path.split('/');
  if (top !== 'src') return { layer: top };
  if (subfolder === undefined) return { layer: 'root' };
  if (folder !== 'devices') return { layer: folder };
  return subfolder === 'kit' || !rest.length ? { layer: 'kit' } : { layer: 'family', family: subfolder };
}

const isTest = path => /\.test\.\w+$|^(src\/testing|e2e|scripts)\//.test(path);

/** Returns why the file may not import the package, or `undefined` if it may. */
function findPackageImportError(file, name) {
  const { layer } = findLayer(file);
  if (layer === 'shell' && /^(react|expo|@react)/.test(name))
    return 'src/shell/ contains no user interface, so it may not import React or Expo.';
  if (name.startsWith('expo') && layers.includes(layer) && layer !== 'platform' && layer !== 'root')
    return 'Only src/platform/ may import Expo packages. Use one of its files, or add one.';
}

/** Returns why the file may not import the other file, or `undefined` if it may. */
function findFileImportError(file, target) {
  const [from, to] = [findLayer(file), findLayer(target)];
  if (from.layer === 'sandbox')
    return target.startsWith('src/') && !sharedWithSandbox.includes(target.replace(/\.\w+$/, ''))
      ? `The sandbox may import only ${sharedWithSandbox.join(', ')} from the app. ${reasonForSeparation}`
      : undefined;
  if (to.layer === 'sandbox') return `The app may not import from the sandbox. ${reasonForSeparation}`;
  if (to.layer === 'testing') return isTest(file) ? undefined : 'Only tests may import from src/testing/.';
  if (to.layer === 'modules')
    return from.layer === 'platform' ? undefined : 'Only src/platform/ may import native modules.';
  if (from.layer === 'testing' || to.layer === 'assets') return undefined;
  if (!layers.includes(from.layer))
    return `Add the new folder src/${from.layer}/ to the layers in lint/folderOrder.mjs.`;
  if (from.family && to.family && from.family !== to.family)
    return `${from.family}/ may not import from ${to.family}/. Move code that two device families need to devices/kit/ or widgets/.`;
  if (layers.indexOf(to.layer) > layers.indexOf(from.layer))
    return `The layer "${from.layer}" may not import from the layer "${to.layer}". Their order is ${layers.join(', ')}.`;
}

export const folderOrder = {
  create(context) {
    const file = toProjectPath(context.filename);
    const check = ({ source }) => {
      const name = source?.value;
      if (typeof name !== 'string') return;
      const message = name.startsWith('.')
        ? findFileImportError(file, toProjectPath(resolve(dirname(context.filename), name)))
        : findPackageImportError(file, name);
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
