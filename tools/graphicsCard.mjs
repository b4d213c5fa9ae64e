/** Installs the engine for graphics cards. It is large and few users need it, so it isn't part of the installation. */
import { readFileSync, renameSync, rmSync } from 'node:fs';
import { npm, project } from './install.mjs';

const folder = `${project}node_modules/`;
const name = `@node-llama-cpp/${process.platform === 'win32' ? 'win' : process.platform}-x64-vulkan`;
const { optionalDependencies } = JSON.parse(readFileSync(`${folder}node-llama-cpp/package.json`, 'utf8'));
const version = optionalDependencies[name];
if (!version || process.arch !== 'x64') {
  console.error('There is no such engine for this computer.');
  process.exit(1);
}

// Installed in a separate folder: package.json replaces this package with an empty one.
const apart = `${folder}.graphics-card`;
const errors = await npm(
  'install',
  '--prefix',
  apart,
  '--no-save',
  '--no-audit',
  '--no-fund',
  '--loglevel=error',
  `${name}@${version}`,
);
if (errors) {
  console.error(errors);
  process.exit(1);
}
rmSync(folder + name, { recursive: true, force: true });
renameSync(`${apart}/node_modules/${name}`, folder + name);
rmSync(apart, { recursive: true, force: true });
console.log('Start Veyra and choose "Vulkan (GPU)" in "Advanced Settings".');
