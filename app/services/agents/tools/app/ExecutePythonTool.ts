/*
 * Runs the code from the parameters in the phone's Python and returns what it gives back as the
 * output.
 */
import { phone } from '../../../../../phone/ports/phone.ts';
import { t } from '../../../../i18n/translation.ts';
import { VEYRA_PYTHON_APP } from '../../../../models/apps/VEYRA_APPS.ts';
import type { ToolResult } from '../../../chat/context/contextSources.ts';
import { Tool, type ToolStep } from '../Tool.ts';
import { requireApp } from './requireApp.ts';

const NOT_INSTALLED =
  'Python not found. Please make sure the Veyra Python Interpreter mini-app is installed correctly.';

export class ExecutePythonTool extends Tool {
  protected readonly errorPrefix = 'ExecutePythonTool';

  protected async run({ parameters, context, progress }: ToolStep): Promise<ToolResult> {
    // This comes first, so a missing mini-app is reported even when the code is missing too.
    await requireApp(VEYRA_PYTHON_APP, 'Error executing agent: ExecutePythonTool', NOT_INSTALLED);
    const code = this.requireText(parameters.code, "the 'code' parameter");
    progress(`${t('Executing Python code:')}\n${code}`);
    // The chat's signal goes along for a stop; null becomes undefined, as the port takes an
    // optional one.
    const output = await phone.VeyraNativeUtils.execPython(code, context.abortSignal ?? undefined);
    progress(t('Finished executing Python code.'));
    return { output };
  }
}
