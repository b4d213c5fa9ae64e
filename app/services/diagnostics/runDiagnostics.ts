import { UserService } from '../settings/UserService.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { tellError } from '../utils/alerts.ts';
import { describePhone } from './describePhone.ts';
import { testFunctions } from './functionTests.ts';
import type { Report } from './Report.ts';

/**
 * Clears the engines' caches, which may cause problems, describes the phone, then tests the app's functions. Logs are kept
 * for support. Errors are shown, not thrown.
 */
export async function runDiagnostics(report: Report): Promise<void> {
  try {
    await UserService.clearLLMCaches();
    const apps = await UserSettingsService.getEnabledApps();
    await describePhone(report);
    await testFunctions(report, apps);
  } catch (error) {
    console.error('The diagnostics broke off:', error);
    tellError(error);
  }
}
