import type { PrintTemplate1200 } from "../../../records/settings/print-template";
import { pageSize } from "./print-text";

/** The style sheet of a printed list. It carries the logos, so that each page only names them. */
export function printStyles1200(
  template: Pick<PrintTemplate1200, "fontSize" | "left" | "orientation" | "right">,
): string {
  const { fontSize, left, orientation, right } = template;
  const { width, height } = pageSize(template);
  const logoColumn = `${Math.max(0, ...[left, right].map((logo) => (logo.data ? logo.width : 0)))}mm`;
  const background = ({ data }: { data: string }) => (data ? `background-image:url(${data})` : "");
  return `
.kfpr-root,.kfpr-root *{box-sizing:border-box}
.kfpr-root{color:#000;font:${fontSize}pt/1.22 Arial,sans-serif;text-align:left}
.kfpr-root img{max-width:100%}
.kfpr-page{position:relative;width:${width}mm;height:${height}mm;overflow:visible;background:#fff;break-after:page}
.kfpr-page:last-child{break-after:auto}
.kfpr-head{display:grid;grid-template-columns:${logoColumn} minmax(0,1fr) ${logoColumn};gap:3mm;align-items:center;margin-bottom:2mm;padding-bottom:2mm;border-bottom:.7mm solid #285743}
.kfpr-logo-art{height:29mm;max-width:100%;margin:0 auto;background:center/contain no-repeat}
.kfpr-logo-left{${background(left)}}
.kfpr-logo-right{${background(right)};margin-right:0;background-position:right center}
.kfpr-line{margin:0;line-height:1.22;overflow-wrap:anywhere}
.kfpr-scope1200{margin:1mm 0;font:8pt/1.22 Arial,sans-serif;overflow-wrap:anywhere}
.kfpr-meta{display:flex;justify-content:space-between;gap:4mm;margin-bottom:2mm;color:#344b42;font:8pt/1.22 Arial,sans-serif}
.kfpr-table{width:100%;table-layout:fixed;border-collapse:collapse;color:inherit;font:inherit;text-align:left}
.kfpr-table th,.kfpr-table td{padding:.65mm .6mm;border:.18mm solid #b6c3bd;vertical-align:top;overflow-wrap:anywhere}
.kfpr-table th{padding-inline:.2mm;border-color:#9eafa6;background:#e4eee8;color:#173d2b;font-weight:700;text-align:left}
.kfpr-table thead{display:table-header-group}
.kfpr-table tr{break-inside:avoid}
.kfpr-table tbody tr:nth-child(even){background:#f4f7f5}
.kfpr-table .kfpr-fach1200 td{height:32px;padding:4px 3px;overflow:hidden;background:#e4eee8;color:#173d2b;font-weight:700;line-height:23px;text-overflow:ellipsis;white-space:nowrap}
.kfpr-footer{position:absolute;bottom:0;left:0;width:100%;padding-top:1mm;border-top:.18mm solid #000;font:7pt/1.22 Arial,sans-serif;text-align:right}
.kfpr-measure{height:auto}
.kfpr-measure .kfpr-footer{position:static}
@page{size:A4 ${orientation};margin:12mm}
@media print{html,body{margin:0;background:#fff}.kfpr-root{print-color-adjust:exact}}
`;
}
