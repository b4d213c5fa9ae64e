import { phone } from '../../../phone/ports/phone.ts';
import { APP_DATA_PATH, MODEL_LOCAL_FILE_PATH_BASE } from '../../config/folders.ts';
import { APP_VERSION } from '../../config/release.ts';
import { UserService } from '../settings/UserService.ts';
import { getFolderSize } from '../utils/files.ts';
import { getTotalMemoryGB } from '../utils/hardware.ts';
import { formatBytes } from '../utils/numbers.ts';
import type { Report } from './Report.ts';

export async function describePhone(report: Report): Promise<void> {
  report.add(`App Version: ${APP_VERSION}`);
  const [locale] = await phone.system.locales();
  report.add(`Detected Language: ${locale?.languageCode ?? 'FAILED'}`, '');
  const [info, memory, dotProd, i8mm, storage] = await Promise.all([
    phone.system.info(),
    getTotalMemoryGB(),
    phone.LlamaCpp.isCPUDotProdSupported(),
    phone.LlamaCpp.isCPUi8mmSupported(),
    measureStorage(),
  ]);
  report.add(
    `Device Manufacturer: ${info.manufacturer}`,
    `Device Model: ${info.model}`,
    `Device ID: ${info.deviceId}`,
    `Product: ${info.product}`,
    `Hardware: ${info.hardware}`,
    '',
    `Total RAM: ${memory.toFixed(2)}GB`,
    `Total Disk Space: ${formatBytes(info.diskBytes, 'en')}`,
    '',
    `DotProd: ${yesOrNo(dotProd)}`,
    `i8mm: ${yesOrNo(i8mm)}`,
    '',
    ...storage,
    '',
  );
}

async function measureStorage(): Promise<string[]> {
  const folders = (await phone.files.list(APP_DATA_PATH)).filter(({ isFolder }) => isFolder);
  const [models, cache, ...sizes] = await Promise.all([
    getFolderSize(MODEL_LOCAL_FILE_PATH_BASE),
    UserService.calculateCacheSize(),
    ...folders.map(({ path }) => getFolderSize(path)),
  ]);
  const total = sizes.reduce((sum, size) => sum + size, models + cache);
  return [
    `Storage Usage (Total): ${formatBytes(total, 'en')}`,
    `- Models: ${formatBytes(models, 'en')}`,
    `- Cache: ${formatBytes(cache, 'en')}`,
    '- App Data:',
    ...folders.map(({ name }, index) => `  - ${name}: ${formatBytes(sizes[index] ?? 0, 'en')}`),
  ];
}

const yesOrNo = (is: boolean) => (is ? 'Yes' : 'No');
