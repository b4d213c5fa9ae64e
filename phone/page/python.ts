import type { VeyraNativeUtilsPageSide } from '../ports/pageSide.ts';
import type { VeyraNativeUtils } from '../ports/VeyraNativeUtils.ts';
import type { Interpreter } from './python/Interpreter.ts';

/** Scripts run in the page, in an isolated frame. The device keeps their packages. */
export function createPython(device: VeyraNativeUtilsPageSide): Pick<VeyraNativeUtils, 'execPython'> {
  let interpreter: Interpreter | undefined;
  return {
    async execPython(code, signal) {
      const { Interpreter } = await import('./python/Interpreter.ts');
      interpreter ??= new Interpreter(device);
      if (code.trim()) return interpreter.run(code, signal);
      await interpreter.prepare();
      return '';
    },
  };
}
