import { execFile } from 'node:child_process';
import { readFile } from 'node:fs/promises';
import { promisify } from 'node:util';

export interface ProcessUsage {
  pid: number;
  cpuSeconds: number;
  memoryBytes: number;
}

/** The unit of processor time on Linux. */
const TICKS_PER_SECOND = 100;
const WINDOWS_TICKS_PER_SECOND = 10_000_000;

/** The processor and memory usage of these processes. Ignores processes that have ended. */
export async function usageOf(pids: number[]): Promise<ProcessUsage[]> {
  if (!pids.length) return [];
  if (process.platform === 'win32') return askPowerShell(pids);
  if (process.platform !== 'linux') return askPs(pids);
  const found = await Promise.all(pids.map((pid) => readProc(pid).catch(() => undefined)));
  return found.filter((usage) => usage !== undefined);
}

async function readProc(pid: number): Promise<ProcessUsage> {
  const [stat, status] = await Promise.all([
    readFile(`/proc/${pid}/stat`, 'utf8'),
    readFile(`/proc/${pid}/status`, 'utf8'),
  ]);
  // The name in brackets can contain spaces, so the fields after it are used.
  const fields = stat.slice(stat.lastIndexOf(')') + 2).split(' ');
  const [userTicks, systemTicks] = [Number(fields[11]), Number(fields[12])];
  const kilobytes = Number(/^VmRSS:\s*(\d+)/m.exec(status)?.[1] ?? 0);
  return { pid, cpuSeconds: (userTicks + systemTicks) / TICKS_PER_SECOND, memoryBytes: kilobytes * 1024 };
}

export async function askPs(pids: number[]): Promise<ProcessUsage[]> {
  const columns = ['-o', 'pid=,rss=,time=', '-p', pids.join(',')];
  // The command reports an error if one process has ended, but still lists the others.
  const { stdout } = await promisify(execFile)('ps', columns).catch((error) => ({
    stdout: String(error.stdout ?? ''),
  }));
  const rows = stdout.split('\n').map((line) => line.trim().split(/\s+/));
  return rows
    .filter((row) => row.length === 3)
    .map(([pid, kilobytes, time]) => ({
      pid: Number(pid),
      cpuSeconds: secondsOf(String(time)),
      memoryBytes: Number(kilobytes) * 1024,
    }));
}

export async function askPowerShell(pids: number[]): Promise<ProcessUsage[]> {
  const columns = '"$($_.Id) $($_.TotalProcessorTime.Ticks) $($_.WorkingSet64)"';
  const command = `Get-Process -Id ${pids.join(',')} -ErrorAction SilentlyContinue | ForEach-Object { ${columns} }`;
  const options = { windowsHide: true };
  // As above.
  const { stdout } = await promisify(execFile)('powershell', ['-NoProfile', '-Command', command], options).catch(
    (error) => ({ stdout: String(error.stdout ?? '') }),
  );
  const rows = stdout.trim().split(/\r?\n/).filter(Boolean);
  return rows.map((row) => {
    const [pid = 0, ticks = 0, memoryBytes = 0] = row.split(' ').map(Number);
    return { pid, cpuSeconds: ticks / WINDOWS_TICKS_PER_SECOND, memoryBytes };
  });
}

/** Parses times such as "1-02:03:04", "02:03:04" or "3:04.56". */
function secondsOf(time: string): number {
  const [clock = '', days = '0'] = time.split('-').reverse();
  return clock.split(':').reduce((sum, part) => sum * 60 + Number(part), 0) + Number(days) * 86_400;
}
