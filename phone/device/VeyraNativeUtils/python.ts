import { access } from 'node:fs/promises';
import type { VeyraNativeUtils } from '../../ports/VeyraNativeUtils.ts';
import type { DeviceContext } from '../context.ts';
import { installPackage } from './packages/installPackage.ts';
import { PackageIndex } from './packages/PackageIndex.ts';
import { Interpreter } from './python/Interpreter.ts';
import type { ScriptLimits } from './python/runScript.ts';

const SITE = '/documents/app-data/python/site-packages';
const PUBLIC_INDEX = 'https://pypi.org/simple';

export function createPython(
  { config, ownPorts, places, onClose }: DeviceContext,
  limits?: ScriptLimits,
): Pick<VeyraNativeUtils, 'execPython' | 'installPipPackage'> {
  const index = new PackageIndex(config.services.PYTHON_INDEX_URL || PUBLIC_INDEX, ownPorts);
  let interpreter: Interpreter | undefined;
  onClose(() => interpreter?.close());
  /** Two at once would move their files into each other's. */
  let installing: Promise<unknown> = Promise.resolve();

  return {
    async execPython(code) {
      const site = await places.real(SITE);
      interpreter ??= new Interpreter(site, limits);
      const packages = await access(site).then(
        () => site,
        () => null,
      );
      return interpreter.run({ code, packages });
    },
    installPipPackage(name) {
      const installed = installing.then(() => installPackage(name, index, places, SITE));
      installing = installed.catch(() => {});
      return installed;
    },
  };
}
