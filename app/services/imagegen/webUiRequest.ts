/** Default request to a web UI, with placeholders in curly brackets. */
export const SD_WEBUI_DEFAULT_API_BODY = `{
  "prompt": "{prompt}",
  "negative_prompt": "{negativePrompt}",
  "styles": [],
  "seed": {seed},
  "subseed": -1,
  "subseed_strength": 0,
  "seed_resize_from_h": -1,
  "seed_resize_from_w": -1,
  "sampler_name": "Euler A",
  "scheduler": "",
  "batch_size": 1,
  "n_iter": 1,
  "steps": {steps},
  "cfg_scale": {cfg},
  "width": {dimensions},
  "height": {dimensions},
  "restore_faces": true,
  "tiling": false,
  "do_not_save_samples": false,
  "do_not_save_grid": false,
  "eta": 0,
  "denoising_strength": 0,
  "s_min_uncond": 0,
  "s_churn": 0,
  "s_tmax": 0,
  "s_tmin": 0,
  "s_noise": 0,
  "override_settings": {},
  "override_settings_restore_afterwards": true,
  "refiner_checkpoint": "",
  "refiner_switch_at": 0,
  "disable_extra_networks": false,
  "firstpass_image": "",
  "comments": {},
  "enable_hr": false,
  "firstphase_width": 0,
  "firstphase_height": 0,
  "force_task_id": "",
  "sampler_index": "",
  "script_name": "",
  "script_args": [],
  "send_images": true,
  "save_images": false,
  "alwayson_scripts": {},
  "infotext": ""
}`;

/** The default of earlier versions, which had a fixed seed. */
const WITH_FIXED_SEED = SD_WEBUI_DEFAULT_API_BODY.replace('{seed}', '0');

/** Replaces the default template of earlier versions by the current one. The first versions stored none. */
export const migrateApiBody = (apiBody = ''): string =>
  apiBody === WITH_FIXED_SEED ? SD_WEBUI_DEFAULT_API_BODY : apiBody;

const PATH = '/sdapi/v1/txt2img';

/** Adds the path to an address that names only the server, as its terminal prints it. */
export const completeWebUiAddress = (typed: string): string =>
  typed.trim().replace(/^(https?:\/\/[^/?#]+)(?:\/sdapi\/v1)?\/*(?:[?#].*)?$/i, (_all, server) => server + PATH);
