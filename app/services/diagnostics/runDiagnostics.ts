import { UserService } from '../settings/UserService.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { TaskMgrService } from '../tasks/TaskMgrService.ts';
import { tellError } from '../utils/alerts.ts';
import { describePhone } from './describePhone.ts';
import { testFunctions } from './functionTests.ts';
import type { Report } from './Report.ts';

/** Clears what may be stuck, describes the phone, then tries what the app can do. It never fails. */
export async function runDiagnostics(report: Report, translate: (text: string) => string): Promise<void> {
  try {
    await UserService.clearCaches();
    await TaskMgrService.deleteAllTasks();
    const apps = await UserSettingsService.getEnabledApps();
    await describePhone(report);
    await testFunctions(report, apps);
  } catch (error) {
    console.error('The diagnostics broke off:', error);
    tellError(error, translate);
  }
}
