import { phone } from '../../../../phone/ports/phone.ts';
import { UserPreferences } from '../../settings/UserPreferences.ts';
import type { ChatCore } from './ChatCore.ts';

/** Keeps `performance` up to date if the user wants to see it. Returns the function that stops it. */
export async function watchPerformance(core: ChatCore): Promise<() => void> {
  if (!(await UserPreferences.getShowPerformanceStatsSetting())) return () => {};
  const cpuCores = await phone.LlamaCpp.getNumberOfCPUCores();
  const nothingYet = { usedCpu: 0, usedRam: 0, uiFps: 0, prefillTps: 0, decodeTps: 0, contextUsage: 0 };
  core.set({ performance: { cpuCores, ...nothingYet } });
  const stopListening = phone.monitor.on('update', ({ usedCpu, usedRam, uiFps }) => {
    const { performance } = core.state;
    if (performance) core.set({ performance: { ...performance, usedCpu, usedRam, uiFps } });
  });
  await phone.monitor.start({ cpu: true });
  return () => {
    stopListening();
    phone.monitor.stop().catch(console.warn);
  };
}
