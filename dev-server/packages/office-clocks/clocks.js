const OFFICES = {
  青岛: "Asia/Shanghai",
  東京: "Asia/Tokyo",
  "Hà Nội": "Asia/Ho_Chi_Minh",
  London: "Europe/London",
};

const clocks = document.getElementById("clocks");
const note = document.getElementById("note");

function showTimes() {
  const rows = Object.entries(OFFICES).flatMap(([office, timeZone]) => {
    const time = new Date().toLocaleTimeString("en-GB", { timeZone });
    return [
      Object.assign(document.createElement("dt"), { textContent: office }),
      Object.assign(document.createElement("dd"), { textContent: time }),
    ];
  });
  clocks.replaceChildren(...rows);
}

showTimes();
setInterval(showTimes, 1000);

note.value = localStorage.getItem("note") ?? "";
note.oninput = () => localStorage.setItem("note", note.value);
