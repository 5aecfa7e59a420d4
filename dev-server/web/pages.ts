/** Pages of the company's web application, by their path. */
export const PAGES: Readonly<Record<string, string>> = {
  "board.html": `<!doctype html><meta charset="utf-8"><title>今日看板</title>
<style>body{font:16px/1.6 system-ui;margin:2rem;color:#26303d}section{display:flex;gap:1rem}
div{flex:1;padding:1rem;border-radius:12px;background:#eef3fb}b{display:block;font-size:2rem}</style>
<h1>今日看板</h1><section><div>待办<b>7</b></div><div>本周发布<b>2</b></div><div>在线同事<b>41</b></div></section>`,

  "mobile-app.html": `<!doctype html><meta charset="utf-8"><meta name="viewport" content="width=device-width">
<title>Tavrix on your phone</title>
<style>body{font:18px/1.6 system-ui;max-width:28rem;margin:4rem auto;padding:0 1.5rem;color:#26303d}</style>
<h1>Tavrix on your phone</h1>
<p>A company offers its mobile app for download here. The development server has none.</p>
<p>公司在这里提供手机应用的下载。开发服务器没有手机应用。</p>`,
};
