import { LIVE2D_CORE } from '../../ports/RNCubism.ts';

let loading: Promise<void> | undefined;

/** Rejects with a message for the user if the library is missing. */
export function loadCore(): Promise<void> {
  loading ??= new Promise<void>((resolve, reject) => {
    const script = document.createElement('script');
    script.src = `/${LIVE2D_CORE}`;
    script.onload = () => resolve();
    script.onerror = () => {
      script.remove();
      // The user may add the library later.
      loading = undefined;
      reject(new Error("To see this figure move, put Live2D's core library into Veyra's data folder."));
    };
    document.head.append(script);
  });
  return loading;
}
