/**
 * While an input method composes a word, Enter and Escape belong to it, so the app must ignore them. Some browsers end
 * the composition before they report the key. Such a key has the code 229.
 */
export function ignoreInputMethodKeys(): void {
  addEventListener(
    'keydown',
    (event) => {
      if (event.isComposing || event.keyCode === INPUT_METHOD_KEY) event.stopImmediatePropagation();
    },
    { capture: true },
  );
}

const INPUT_METHOD_KEY = 229;
