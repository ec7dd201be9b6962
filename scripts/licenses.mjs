// Joins what each bundle says about the libraries in it into one file of licence texts, which ships with the application.
import { spawnSync } from 'node:child_process';
import { existsSync, mkdirSync, readdirSync, readFileSync, realpathSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

const SUFFIX = '.licenses.json';
/** These arrive through style sheets, where the bundler does not see them. */
const STYLE_PACKAGES = ['tailwindcss', '@fontsource-variable/inter'];

/** For Vite's `build.license`. Bundles that share a folder need different names. */
export const licenseList = (bundleName) => ({ fileName: bundleName + SUFFIX });

function describePackage(folder) {
  const { name, version, license } = JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'));
  const file = readdirSync(folder).find((one) => /^licen[cs]e/i.test(one));
  return { name, version, identifier: license, text: file && readFileSync(join(folder, file), 'utf8').trim() };
}

/** The same list for a bundle that Vite did not make, from the paths of the files in it. */
export function writeLicenseList(distFolder, bundleName, files) {
  const folders = files.map((file) => /^.*node_modules[/\\](@[^/\\]+[/\\])?[^/\\]+/.exec(file)?.[0]).filter(Boolean);
  mkdirSync(distFolder, { recursive: true });
  writeFileSync(join(distFolder, bundleName + SUFFIX), JSON.stringify([...new Set(folders)].map(describePackage)));
}

export function joinLicenses(distFolder, packagesFolder) {
  const libraries = STYLE_PACKAGES.map((name) => describePackage(join(packagesFolder, name)));
  for (const file of readdirSync(distFolder, { recursive: true }).filter((name) => name.endsWith(SUFFIX))) {
    libraries.push(...JSON.parse(readFileSync(join(distFolder, file), 'utf8')));
    rmSync(join(distFolder, file));
  }
  const sections = libraries.map(
    ({ name, version, identifier = 'no licence named', text = 'The package holds no licence text.' }) =>
      `## ${name} ${version} (${identifier})\n\n${text}\n`,
  );
  writeFileSync(join(distFolder, 'LICENSES.md'), ['# Licenses\n', ...new Set(sections.sort())].join('\n'));
}

/** For a program that was built from these folders of Debian's packages. */
export function writeDebianLicenses(file, folders) {
  const sources = folders.map((folder) => realpathSync(folder));
  const { stdout } = spawnSync('dpkg-query', ['--search', ...sources], { encoding: 'utf8' });
  const names = (stdout ?? '').split('\n').flatMap((line) => line.split(': ')[0].split(', '));
  writeDebianNotices(
    file,
    names.map((name) => `/usr/share/doc/${name}/copyright`),
  );
}

/** Joins what Debian's packages say, with the common texts that they only name by path. */
export function writeDebianNotices(file, noticeFiles) {
  const read = (paths) => [...new Set(paths)].filter(existsSync).map((path) => readFileSync(path, 'utf8'));
  const notices = [...new Set(read(noticeFiles))]; // many packages come from one source
  const common = read(notices.join('\n').match(/\/usr\/share\/common-licenses\/[\w.-]*\w/g) ?? []);
  writeFileSync(file, [...notices, ...common].join('\n\n'));
}
